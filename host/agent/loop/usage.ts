import type { ModelPreset, RequestUsage } from "../../../contract";
import type { ModelUsage } from "../../models/modelCall";
import { priceOf } from "../../models/priceOf";

/**
 * Adds up the tokens and costs of an agent's run. The run consists of rounds: in each, the model gets one request and
 * answers it.
 */
export interface UsageTotals {
  add(round: RoundUsage): void;
  /** adds only the cost of a request, such as one for a summary, and not its tokens */
  addCost(usage: ModelUsage, preset: ModelPreset): void;
  live(): { prompt_tokens: number; completion_tokens: number; current_prompt_tokens: number };
  final(finishReason: string | undefined): RequestUsage;
  readonly cost: number;
}

type Counted = ModelUsage & Required<Pick<ModelUsage, "inputTokens" | "outputTokens" | "cachedInputTokens">>;

interface RoundUsage {
  usage: Counted;
  /** whether some of the numbers are estimates, because the provider hasn't reported them */
  estimated: boolean;
  /** whether the prompt was too long and the server has read only its end, without reporting an error */
  isCut?: boolean;
}

export function createUsageTotals(preset: ModelPreset): UsageTotals {
  let prompt = 0;
  let completion = 0;
  let cached = 0;
  let cost: number | undefined;
  let promptCutAt: number | undefined;
  let estimated = false;
  let last: Counted = { inputTokens: 0, outputTokens: 0, cachedInputTokens: 0 };
  const addCost = (usage: ModelUsage, of: ModelPreset) => {
    const price = priceOf(usage, of);
    if (price !== undefined) cost = (cost ?? 0) + price;
  };
  return {
    add(round) {
      const { usage } = round;
      last = usage;
      prompt += usage.inputTokens;
      completion += usage.outputTokens;
      cached += usage.cachedInputTokens;
      addCost(usage, preset);
      if (round.isCut) promptCutAt = usage.inputTokens;
      estimated ||= round.estimated;
    },
    addCost,
    live: () => ({
      prompt_tokens: prompt,
      completion_tokens: completion,
      current_prompt_tokens: last.inputTokens,
    }),
    final: (finish_reason) => ({
      cost,
      prompt_tokens: prompt,
      completion_tokens: completion,
      ...(finish_reason ? { finish_reason } : {}),
      last_round_prompt_tokens: last.inputTokens,
      last_round_completion_tokens: last.outputTokens,
      ...(estimated ? { usageIsEstimated: true } : {}),
      ...(promptCutAt ? { promptCutAt } : {}),
      cacheMetrics: {
        totalInputTokens: prompt,
        cacheHitRate: prompt > 0 ? (cached / prompt) * 100 : 0,
        lastRoundCachedTokens: last.cachedInputTokens,
        lastRoundTotalInputTokens: last.inputTokens,
      },
    }),
    get cost() {
      return cost ?? 0;
    },
  };
}
