/*
 * Cuts the list of messages for a summarising model down to a length the model can take. Prompt
 * and messages are measured as one character count; messages are then dropped from the oldest on,
 * with a new test before each drop, and the rest keep their order. Earlier summaries and the last
 * two entries are never dropped, so the result can still be too long, which is logged and not
 * thrown.
 */
import type { ChatMessage, ModelPreset } from "../../../../contract";
import { getUsableInputWindow } from "../../../catalogue";
import { isCompactMessage } from "../../../chat";
import { LogCategory, logger } from "../../../core";
import { checkFitOfLength } from "../summarizer/summarizerFit";
import { INTER_TURN_SUMMARIZER_PROMPT, OVERVIEW_PROMPT_FRAME } from "../summarizer/summarizerPrompts";

/** A message, and its text for the summarising model. */
export interface SummaryInput {
  message: ChatMessage;
  text: string;
}

const KEPT_AT_END = 2;
const BETWEEN = "\n\n";
const FRAME = INTER_TURN_SUMMARIZER_PROMPT.length + OVERVIEW_PROMPT_FRAME;

export const joinSummaryInput = (input: readonly SummaryInput[]): string =>
  input.map(({ text }) => text).join(BETWEEN);

/** Leaves out the oldest messages until the summarising model can read the rest. They stay in the chat unchanged. */
export function fitSummaryInput(
  input: readonly SummaryInput[],
  preset: ModelPreset,
  budget: number,
): readonly SummaryInput[] {
  // Written as a negated test so that a NaN budget also counts as unknown. Without a limit to
  // compare with, the input goes back whole.
  if (!(budget > 0 || getUsableInputWindow(preset) > 0)) {
    logger.warn(
      LogCategory.CHAT,
      `[Compaction] Summarizer window unknown (max_tokens missing or 0) — skipping fit trim for ${preset.model}`,
    );
    return input;
  }
  const dropped = new Set<SummaryInput>();
  let length = FRAME + joinSummaryInput(input).length;
  const verdict = () => checkFitOfLength(length, preset, budget);
  // With two entries or fewer this slice is empty, so nothing can be dropped.
  for (const one of input.slice(0, -KEPT_AT_END)) {
    if (verdict().fits) break;
    if (isCompactMessage(one.message)) continue;
    dropped.add(one);
    // A dropped entry takes one separator with it: texts of 10, 20 and 30 characters join to 64,
    // and without the first to 52, which is 64 - 12.
    length -= one.text.length + BETWEEN.length;
  }
  // Tested again because the last drop may be the one that made the input fit.
  const { fits, estimatedTokens, usable } = verdict();
  if (!fits)
    logger.warn(
      LogCategory.CHAT,
      `[Compaction] Summarizer input still over budget (${estimatedTokens} > ${usable}) but no further non-compact messages can be dropped`,
    );
  if (dropped.size === 0) return input;
  const ids = [...dropped].map(({ message }) => message.id).join(", ");
  logger.warn(
    LogCategory.CHAT,
    `[Compaction] Trimmed ${dropped.size} oldest non-compact message(s) to fit summarizer budget: ${ids}`,
  );
  return input.filter((one) => !dropped.has(one));
}
