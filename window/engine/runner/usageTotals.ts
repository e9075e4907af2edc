/*
 * Adds up the tokens and cost of a turn's requests and turns them into the statistics of its
 * reply.
 */
import type { LLMResult } from "../../context";
import type { CompletionStats } from "../stream/types";

export class UsageTotals {
  private promptTokens = 0;
  private completionTokens = 0;
  private cost = 0;

  /**
   * A missing count is taken as 0, since adding undefined would make the sum NaN for good.
   */
  add({ prompt_tokens = 0, completion_tokens = 0, cost = 0 }: LLMResult): void {
    this.promptTokens += prompt_tokens;
    this.completionTokens += completion_tokens;
    this.cost += cost;
  }

  /** Returns the sums, with the values that only the last request has. */
  statsWith(last: LLMResult | undefined): CompletionStats {
    const { promptTokens, completionTokens, cost } = this;
    const { promptCutAt, last_round_prompt_tokens, last_round_completion_tokens } = last ?? {};
    // Costs of 0.02 and 0.03 give 0.05. A sum of 0 falls back to the last request's own cost, so
    // an unknown cost stays undefined and isn't reported as 0.
    return {
      cost: cost || last?.cost,
      cacheMetrics: last?.cacheMetrics,
      usageIsEstimated: last?.usageIsEstimated,
      // A request that failed early has no token counts.
      ...(promptTokens + completionTokens > 0 && {
        usage: {
          promptTokens,
          completionTokens,
          promptCutAt,
          lastRoundPromptTokens: last_round_prompt_tokens,
          lastRoundCompletionTokens: last_round_completion_tokens,
        },
      }),
    };
  }
}
