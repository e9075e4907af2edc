import type { LanguageModelV3Usage } from "@ai-sdk/provider";
import type { ModelUsage } from "./modelCall";

interface RawUsage {
  prompt_tokens?: number;
  total_tokens?: number;
  cached_tokens?: number;
  prompt_cache_hit_tokens?: number;
  prompt_tokens_details?: { cache_write_tokens?: number } | null;
  cost?: unknown;
  /** if true, the user pays the model's vendor directly, and `cost` is only the fee of the provider in between */
  is_byok?: boolean;
  cost_details?: { upstream_inference_cost?: number | null } | null;
}

export function readUsage({ inputTokens, outputTokens, raw }: LanguageModelV3Usage): ModelUsage {
  const told = (raw ?? {}) as RawUsage;
  const input = inputTokens.total;
  // Some servers count the tokens of the model's reasoning only in the total, not in the output tokens.
  const beyondInput = told.total_tokens && input ? told.total_tokens - input : 0;
  const upstream = told.is_byok ? (told.cost_details?.upstream_inference_cost ?? 0) : 0;
  return {
    inputTokens: input,
    outputTokens: beyondInput > (outputTokens.total ?? 0) ? beyondInput : outputTokens.total,
    cachedInputTokens: told.prompt_cache_hit_tokens || told.cached_tokens || inputTokens.cacheRead,
    cacheWriteTokens: inputTokens.cacheWrite || told.prompt_tokens_details?.cache_write_tokens || undefined,
    cost: typeof told.cost === "number" && told.cost >= 0 ? told.cost + upstream : undefined,
  };
}
