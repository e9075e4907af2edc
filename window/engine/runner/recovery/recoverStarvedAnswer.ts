/*
 * Catches a turn that ended at the length limit without any text because its prompt was too long.
 * The token counts tell whether that is so; the turn is then marked as an overflow and sent up the
 * ladder, which shortens the prompt and asks again.
 */
import type { ModelPreset } from "../../../../contract";
import { getLastRoundPromptTokens, getUsableInputWindow } from "../../../catalogue";
import type { LLMResult } from "../../../context";
import { getLiveDispatchPreset } from "../livePreset";
import { runOverflowLadder } from "../overflow/runOverflowLadder";
import type { TurnCall } from "../turnCall";

const CLAMP_TOLERANCE = 2;

/** The prompt left no room for an answer. Some gateways report that as an answer that was cut at once. */
export async function recoverStarvedAnswer(call: TurnCall): Promise<void> {
  const { result } = call;
  if (result?.finish_reason !== "length" || result.text.trim()) return;
  const preset = getLiveDispatchPreset(call);
  const isClamped = fillsWindow(result, preset);
  // An over-budget prompt counts only while the turn hasn't acted; a filled window counts either
  // way.
  const isOverBudget = !call.hasActed && exceedsBudget(result, preset);
  if (!isClamped && !isOverBudget) return;
  const reason = isClamped
    ? "Context window exceeded (gateway clamped output budget)"
    : "Context window exceeded: barren length round with over-budget prompt";
  call.log(`${reason} — escalating to compaction`);
  // Has to be set before the ladder starts, since the ladder reads the failure.
  call.failure = { error: new Error(reason), isOverflow: true };
  await runOverflowLadder(call);
}

function fillsWindow(result: LLMResult, { max_tokens = 0 }: ModelPreset): boolean {
  const prompt = getLastRoundPromptTokens(result);
  const completion = result.last_round_completion_tokens || (result.completion_tokens ?? 0);
  // With max_tokens at 8192, a prompt of 8000 and a completion of 191 make 8191, which is one off
  // and within the tolerance.
  return max_tokens > 0 && prompt > 0 && Math.abs(prompt + completion - max_tokens) <= CLAMP_TOLERANCE;
}

function exceedsBudget(result: LLMResult, preset: ModelPreset): boolean {
  const usable = getUsableInputWindow(preset);
  return usable > 0 && getLastRoundPromptTokens(result) > usable;
}
