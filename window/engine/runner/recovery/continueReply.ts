import { failureText } from "../../stream/readFailure";
import { getLiveDispatchPreset } from "../livePreset";
import { type Attempt, sendRequest } from "../sendRequest";
import type { TurnCall } from "../turnCall";
import { buildTurnHistory } from "../turnHistory";

export interface Continuation {
  /** in the log */
  reason: string;
  /** what the model reads after its own unfinished reply */
  message: string;
}

/** Has the model go on with its reply. When that fails the turn fails with it, and nothing is answered. */
export async function continueReply(
  call: TurnCall,
  { reason, message }: Continuation,
): Promise<Attempt | undefined> {
  call.log(`${reason} — running continuation`);
  await call.processor.flushPartial();
  const history = await buildTurnHistory(call);
  call.processor.goOn();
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
  call.log(`Continuation did not succeed: ${failureText(attempt.failure.error, "unknown")}`);
  return undefined;
}
