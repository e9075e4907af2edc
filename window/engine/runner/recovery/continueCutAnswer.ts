import { trailingSegmentsText } from "../../../context";
import type { TurnCall } from "../turnCall";
import { continueReply } from "./continueReply";

const MOST_CONTINUATIONS = 100;
const MOST_EMPTY_ROUNDS = 2;
/** How many answers may hold nothing but thoughts before the model is given up. */
const MOST_SILENT_ROUNDS = 5;

const GO_ON =
  "Your previous message was cut off at the output length limit. Continue exactly where you left off — do not repeat anything already written.";

/** An answer that reached the limit of its length goes on in further requests. */
export async function continueCutAnswer(call: TurnCall): Promise<void> {
  let emptyRounds = 0;
  let silentRounds = 0;
  for (let round = 1; round <= MOST_CONTINUATIONS && call.result?.finish_reason === "length"; round++) {
    await call.processor.flushPartial();
    if (isGoingRound(trailingSegmentsText(call.segments, WORDS))) break;
    const attempt = await continueReply(call, {
      reason: `Output truncated at length limit (${round}/${MOST_CONTINUATIONS})`,
      message: GO_ON,
      withinText: true,
    });
    if (!attempt) break;
    const hasText = Boolean(attempt.result?.text.trim());
    emptyRounds = attempt.hasActed || hasText ? 0 : emptyRounds + 1;
    silentRounds = attempt.hasUsedTools || hasText ? 0 : silentRounds + 1;
    if (emptyRounds === MOST_EMPTY_ROUNDS || silentRounds === MOST_SILENT_ROUNDS) break;
  }
}

const WORDS = new Set(["raw_text", "reasoning_block"]);

/** Some models get stuck in the same few sentences, and would write them for as long as they are let. */
function isGoingRound(text: string): boolean {
  const end = text.slice(-12_000);
  const last = end.slice(-200);
  return last.length === 200 && end.split(last).length > 10;
}
