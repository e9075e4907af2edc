import { failureText } from "../../stream/readFailure";
import { getLiveDispatchPreset } from "../livePreset";
import { runOverflowLadder } from "../overflow/runOverflowLadder";
import { type Attempt, sendRequest } from "../sendRequest";
import type { TurnCall } from "../turnCall";
import { buildTurnHistory } from "../turnHistory";

export interface Continuation {
  /** in the log */
  reason: string;
  /** what the model reads after its own unfinished reply */
  message: string;
  /** the reply stopped in the middle of its text */
  withinText?: boolean;
}

/**
 * Has the model go on with its reply. When that fails the turn fails with it, and nothing is answered. A
 * prompt that has grown too long is shortened, and the reply goes on all the same.
 */
export async function continueReply(
  call: TurnCall,
  { reason, message, withinText }: Continuation,
): Promise<Attempt | undefined> {
  call.log(`${reason} — running continuation`);
  await call.processor.flushPartial();
  const history = await buildTurnHistory(call);
  call.processor.goOn({ withinText });
  const attempt = await sendRequest(call, getLiveDispatchPreset(call), [
    ...call.systemMessages,
    ...history,
    { role: "user", content: message },
  ]);
  if (!attempt) return undefined;
  if (!attempt.failure) {
    call.result = attempt.result;
    return attempt;
  }
  call.fail(attempt.failure.error);
  if (call.failure?.isOverflow) {
    call.log("Continuation overflowed the context window — rerouting to compaction recovery");
    call.result = attempt.result ?? call.result;
    await runOverflowLadder(call);
    return call.failure ? undefined : attempt;
  }
  call.log(`Continuation did not succeed: ${failureText(attempt.failure.error, "unknown")}`);
  return undefined;
}
