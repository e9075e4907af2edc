import type { TurnCall } from "../turnCall";
import { continueReply } from "./continueReply";

const MOST_CONTINUATIONS = 100;
const MOST_EMPTY_ROUNDS = 2;

const GO_ON =
  "Your previous message was cut off at the output length limit. Continue exactly where you left off — do not repeat anything already written.";

/** An answer that reached the limit of its length goes on in further requests. */
export async function continueCutAnswer(call: TurnCall): Promise<void> {
  let emptyRounds = 0;
  for (let round = 1; round <= MOST_CONTINUATIONS && call.result?.finish_reason === "length"; round++) {
    const attempt = await continueReply(call, {
      reason: `Output truncated at length limit (${round}/${MOST_CONTINUATIONS})`,
      message: GO_ON,
      withinText: true,
    });
    if (!attempt) break;
    emptyRounds = attempt.hasActed || attempt.result?.text.trim() ? 0 : emptyRounds + 1;
    if (emptyRounds === MOST_EMPTY_ROUNDS) break;
  }
}
