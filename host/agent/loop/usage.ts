import type { ModelPreset, RequestUsage } from "../../../contract";
import type { ModelUsage } from "../../models/modelCall";

/** Adds up what a run costs, round by round. */
export interface UsageTotals {
  add(round: RoundUsage): void;
  /** money spent beside the rounds, such as for a summary */
  addCost(usage: ModelUsage, preset: ModelPreset): void;
  live(): { prompt_tokens: number; completion_tokens: number; current_prompt_tokens: number };
  final(finishReason: string | undefined): RequestUsage;
  readonly cost: number;
}

export interface RoundUsage {
  usage: Required<ModelUsage>;
  /** the provider told no figures */
  estimated: boolean;
  streamedMs: number;
}

const priceOf = ({ inputTokens = 0, outputTokens = 0 }: ModelUsage, preset: ModelPreset): number =>
  (inputTokens * (preset.input_cpm ?? 0) + outputTokens * (preset.output_cpm ?? 0)) / 1_000_000;

export function createUsageTotals(preset: ModelPreset): UsageTotals {
  let prompt = 0;
  let completion = 0;
  let cached = 0;
  let cost = 0;
  let streamedMs = 0;
  let estimated = false;
  let first: Required<ModelUsage> | undefined;
  let last: Required<ModelUsage> = { inputTokens: 0, outputTokens: 0, cachedInputTokens: 0 };
  return {
    add(round) {
      const { usage } = round;
      first ??= usage;
      last = usage;
      prompt += usage.inputTokens;
      completion += usage.outputTokens;
      cached += usage.cachedInputTokens;
      cost += priceOf(usage, preset);
      streamedMs += round.streamedMs;
      estimated ||= round.estimated;
    },
    addCost: (usage, of) => {
      cost += priceOf(usage, of);
    },
    live: () => ({
      prompt_tokens: prompt,
      completion_tokens: completion,
      current_prompt_tokens: last.inputTokens,
    }),
    final: (finish_reason) => ({
      cost,
      prompt_tokens: prompt,
      completion_tokens: completion,
      tokens_per_second: streamedMs > 0 ? (completion * 1000) / streamedMs : 0,
      ...(finish_reason ? { finish_reason } : {}),
      first_round_prompt_tokens: first?.inputTokens ?? 0,
      last_round_prompt_tokens: last.inputTokens,
      last_round_completion_tokens: last.outputTokens,
      ...(estimated ? { usageIsEstimated: true } : {}),
      cacheMetrics: {
        totalInputTokens: prompt,
        cacheHitRate: prompt > 0 ? (cached / prompt) * 100 : 0,
        lastRoundCachedTokens: last.cachedInputTokens,
        lastRoundTotalInputTokens: last.inputTokens,
      },
    }),
    get cost() {
      return cost;
    },
  };
}
