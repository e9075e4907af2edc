/*
 * Builds a request's final result from its text and usage, and adds the size of the last round.
 * The host's own figure for that round comes first. Without it, the source depends on the model's
 * wire format, and the size is left out if none is known.
 */
import type { ModelPreset, RequestUsage } from "../../../../contract";
import type { LLMResult } from "./types";
import { pickWireFormat } from "./wireFormat";

export interface RawResult {
  modelPreset: ModelPreset;
  text: string;
  reasoning: string;
  usage?: RequestUsage;
  /** as the stream told it round by round */
  lastRoundPromptFull?: number;
  lastRoundCompletionDelta?: number;
  sawToolActivity: boolean;
}

type LastRound = Pick<LLMResult, "last_round_prompt_tokens" | "last_round_completion_tokens">;

export function normalizeLLMResult(raw: RawResult): LLMResult {
  const { text, reasoning, usage = {} } = raw;
  return {
    text,
    reasoning,
    cost: usage.cost,
    promptCutAt: usage.promptCutAt,
    prompt_tokens: usage.prompt_tokens,
    completion_tokens: usage.completion_tokens,
    tokens_per_second: usage.tokens_per_second ?? 0,
    finish_reason: usage.finish_reason,
    silentEosCorrectiveIssued: usage.silentEosCorrectiveIssued,
    cacheMetrics: usage.cacheMetrics,
    ...(usage.usageIsEstimated === true && { usageIsEstimated: true as const }),
    ...lastRoundOf(raw),
  };
}

/** The last round's own size, which tells how full the model's window is. */
function lastRoundOf(raw: RawResult): LastRound {
  const { modelPreset, usage = {}, lastRoundPromptFull, lastRoundCompletionDelta, sawToolActivity } = raw;
  const { last_round_prompt_tokens: told = 0, last_round_completion_tokens: toldCompletion } = usage;
  const streamedCompletion = lastRoundCompletionDelta ?? usage.completion_tokens;
  // Only the type of the told completion is checked, so a 0 is kept. If no completion is known,
  // the prompt size is still given alone.
  if (told > 0) {
    const completion = typeof toldCompletion === "number" ? toldCompletion : streamedCompletion;
    return {
      last_round_prompt_tokens: told,
      ...(Number.isFinite(completion) && { last_round_completion_tokens: completion }),
    };
  }
  switch (pickWireFormat(modelPreset)) {
    case "anthropic":
      return both(usage.cacheMetrics?.totalInputTokens, streamedCompletion);
    case "chat-completions":
      // With tool activity there can have been several rounds, so the request's whole prompt isn't
      // taken for the last one. Without tools, 3000 prompt tokens count as 3000.
      return both(
        lastRoundPromptFull || (sawToolActivity ? undefined : usage.prompt_tokens),
        lastRoundCompletionDelta || usage.completion_tokens,
      );
    default:
      return {};
  }
}

/**
 * Gives both sizes or neither. A missing completion becomes NaN and fails the check, so the result
 * is an empty object that adds no fields.
 */
const both = (prompt = 0, completion = Number.NaN): LastRound =>
  prompt > 0 && Number.isFinite(completion)
    ? { last_round_prompt_tokens: prompt, last_round_completion_tokens: completion }
    : {};
