import type { MessageUsage } from "../../../contract";
import type { LLMResult } from "../../context";
import type { CompletionStats } from "../stream/types";

/** What the requests of one turn cost together. */
export class UsageTotals {
  private promptTokens = 0;
  private completionTokens = 0;
  private cost = 0;

  add({ prompt_tokens = 0, completion_tokens = 0, cost = 0 }: LLMResult): void {
    this.promptTokens += prompt_tokens;
    this.completionTokens += completion_tokens;
    this.cost += cost;
  }

  /** The sums, with what only the last request tells. */
  statsWith(last: LLMResult | undefined): CompletionStats {
    const own = last && buildCompletionStats(last);
    const { promptTokens, completionTokens } = this;
    const isCounted = promptTokens > 0 || completionTokens > 0;
    return {
      ...own,
      cost: this.cost > 0 ? this.cost : own?.cost,
      usage: isCounted ? { ...(last && lastRounds(last)), promptTokens, completionTokens } : own?.usage,
    };
  }
}

function buildCompletionStats(result: LLMResult): CompletionStats {
  const { cost, cacheMetrics, usageIsEstimated, prompt_tokens, completion_tokens } = result;
  return {
    cost,
    cacheMetrics,
    usageIsEstimated: usageIsEstimated === true,
    // A request that failed early has no counts to report.
    ...(prompt_tokens !== undefined &&
      completion_tokens !== undefined &&
      prompt_tokens + completion_tokens > 0 && {
        usage: { promptTokens: prompt_tokens, completionTokens: completion_tokens, ...lastRounds(result) },
      }),
  };
}

function lastRounds(result: LLMResult): Partial<MessageUsage> {
  const { last_round_prompt_tokens: last = 0 } = result;
  const completion = result.last_round_completion_tokens;
  return {
    ...(result.promptCutAt && { promptCutAt: result.promptCutAt }),
    ...(last > 0 && { lastRoundPromptTokens: last }),
    ...(Number.isFinite(completion) && { lastRoundCompletionTokens: completion }),
  };
}
