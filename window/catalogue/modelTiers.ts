/*
 * Holds a fixed table of models and answers from it which tier a model is in, whether it's weak
 * and how much quality it gives for its price. Tier checks search the table itself and need the
 * provider. The weakness check and the score use a map by model name, built from the table once on
 * loading.
 */
import type { ProviderModel } from "../../contract";

type TierRow = readonly [provider: string, model: string, sweBench: number, costPerMTok: number];
export type ModelTier = "large" | "medium" | "small";

/**
 * Ranks models for the default choice. Each row has a benchmark result in percent and the price in dollars per million
 * tokens.
 */
const MODEL_TIERS: Readonly<Record<ModelTier, readonly TierRow[]>> = {
  large: [
    ["Anthropic", "claude-opus-4-6", 80.8, 30],
    ["Anthropic", "claude-opus-4-5", 80.9, 30],
    ["Anthropic", "claude-sonnet-4-6", 78, 18],
    ["Anthropic", "claude-sonnet-4-5", 77.2, 18],
    ["Google", "gemini-3.1-pro-preview", 80.6, 14],
    ["Google", "gemini-3-pro-preview", 76, 14],
    ["OpenAI", "gpt-5.1", 76, 11.25],
    ["OpenAI", "gpt-5.4", 79, 17.5],
    ["OpenAI", "gpt-5.2-pro", 81, 189],
    ["OpenAI", "gpt-5.2", 80, 15.75],
    ["OpenAI", "gpt-5.2-codex", 76, 15.75],
    ["OpenRouter", "moonshotai/kimi-k3", 76.8, 18],
    ["OpenRouter", "x-ai/grok-4.5", 86.6, 8],
    ["OpenRouter", "deepseek/deepseek-v4-pro", 80.6, 1.31],
    ["OpenRouter", "z-ai/glm-5.2", 84, 3.18],
    ["OpenRouter", "minimax/minimax-m3", 80.5, 1.5],
    ["OpenRouter", "qwen/qwen3.8-max", 80, 8],
    ["OpenRouter", "qwen/qwen3.7-plus", 77.7, 1.6],
    ["Deepseek", "deepseek-reasoner", 58, 2.74],
    ["Vantre", "vantre-xlarge", 84, 5],
    ["Vantre", "vantre-large", 80, 1.4],
  ],
  medium: [
    ["Anthropic", "claude-haiku-4-5", 73.3, 6],
    ["OpenAI", "gpt-5.4-mini", 54, 5.25],
    ["OpenAI", "gpt-5.1-codex-mini", 45, 2.25],
    ["Cerebras", "zai-glm-4.7", 74, 5],
    ["Cerebras", "qwen-3-235b-a22b-instruct-2507", 62, 1.8],
    ["Deepseek", "deepseek-chat", 38, 1.37],
    ["OpenRouter", "deepseek/deepseek-v4-flash", 73.7, 0.42],
    ["OpenRouter", "qwen/qwen3.7-flash", 50, 0.16],
    ["Vantre", "vantre-medium", 72, 1],
  ],
  small: [
    ["Google", "gemini-3.1-flash-lite-preview", 60, 1.75],
    ["Google", "gemini-3-flash-preview", 78, 3.5],
    ["Vantre", "vantre-small", 68, 0.4],
    ["Google", "gemini-2.5-flash", 54, 0.15],
    ["Cerebras", "qwen-3-32b", 30, 1.2],
    ["OpenAI", "gpt-5-nano", 25, 0.45],
    ["OpenAI", "gpt-5.4-nano", 46, 1.45],
    ["Local", "default", 20, 0],
  ],
};

/**
 * Both names must match exactly, including case, unlike in the lookups by model name below. The
 * same model at another provider isn't in the tier.
 */
export const isModelInTier = (providerName: string, modelName: string, tier: ModelTier): boolean =>
  MODEL_TIERS[tier].some(([provider, model]) => provider === providerName && model === modelName);

/** By lower-cased model name without the provider, because a model is equally good at all providers. */
const statistics = new Map(
  Object.values(MODEL_TIERS)
    .flat()
    .map(([, model, sweBench, cost]) => [model.toLowerCase(), { sweBench, cost }]),
);

const WEAK_BELOW = 50;
/**
 * An unknown model counts as 100 and so isn't weak. The limit itself isn't weak either:
 * "qwen/qwen3.7-flash" has 50 and passes, while "gpt-5.4-nano" with 46 is weak.
 */
export const isKnownAsWeak = ({ model }: { model: string }): boolean =>
  (statistics.get(model.toLowerCase())?.sweBench ?? 100) < WEAK_BELOW;

/**
 * A missing price counts as 0, so a model without any prices looks free to `getModelScore`.
 */
export const combinedPrice = ({ input_cpm, output_cpm }: Pick<ProviderModel, "input_cpm" | "output_cpm">) =>
  (input_cpm ?? 0) + (output_cpm ?? 0);

/** Rates a model's quality for its price. Unknown models get a score only if they are free. */
export function getModelScore(model: Pick<ProviderModel, "name" | "input_cpm" | "output_cpm">): number {
  // A known model's score is at most 1,000, from 10 / 0.01, so the 10,000 for unknown free models
  // puts them ahead of every known one.
  const known = statistics.get(model.name.toLowerCase());
  if (!known) return combinedPrice(model) === 0 ? 10_000 : 0;
  // The limit of 99 keeps the divisor at 1 or more, and prices below a dollar count as one dollar,
  // which avoids dividing by 0. For "claude-opus-4-6", 10 / 19.2 is 0.52, and divided by 0.3 gives
  // about 1.74. "vantre-large" gets 0.5 / 0.014, about 35.7.
  return ((1 / (100 - Math.min(known.sweBench, 99))) * 10) / Math.max(0.01, known.cost / 100);
}
