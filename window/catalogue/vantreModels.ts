import type { ModelSelection, ProviderModel } from "../../contract";

/** The hosted service's models that are known before it lists them. */

export const KNOWN_VANTRE_IDS = ["vantre-xlarge", "vantre-large", "vantre-medium", "vantre-small"] as const;
export type VantreModelId = (typeof KNOWN_VANTRE_IDS)[number];

type Budget = Required<Pick<ProviderModel, "max_tokens" | "max_completion_tokens">>;
export const VANTRE_MODEL_BUDGETS: Record<VantreModelId, Budget> = {
  "vantre-xlarge": { max_tokens: 262_144, max_completion_tokens: 64_000 },
  "vantre-large": { max_tokens: 262_144, max_completion_tokens: 81_920 },
  "vantre-medium": { max_tokens: 262_144, max_completion_tokens: 32_000 },
  "vantre-small": { max_tokens: 262_144, max_completion_tokens: 32_000 },
};

export const VANTRE_IMAGE_MODEL_IDS: readonly VantreModelId[] = [...KNOWN_VANTRE_IDS];
export const VANTRE_VIDEO_MODEL_IDS: readonly VantreModelId[] = [
  "vantre-small",
  "vantre-large",
  "vantre-medium",
];

/** The default model for each tier of an account. */
export const MODEL_TIER_IDS: Readonly<Record<string, VantreModelId>> = {
  SMALL: "vantre-small",
  MEDIUM: "vantre-medium",
  LARGE: "vantre-xlarge",
  XLARGE: "vantre-xlarge",
};
export const DEFAULT_VANTRE_MODEL_ID: VantreModelId = "vantre-xlarge";

/** The hosted service's two largest models aren't offered to sub-agents. */
export const isVantreLargeOrXLarge = (
  provider: { isVantreProvider?: boolean },
  model: Partial<Pick<ProviderModel, "id" | "name">>,
): boolean =>
  provider.isVantreProvider === true &&
  ["vantre-large", "vantre-xlarge"].includes(model.id || model.name || "");

export const shortVantreName = (modelId: ModelSelection["model_id"]): string =>
  modelId.replace(/^vantre-/, "");

interface DisplayPattern {
  pattern: RegExp;
  displayName: string;
  intelligenceRating: number;
}
const shown = (pattern: RegExp, displayName: string, intelligenceRating: number): DisplayPattern => ({
  pattern,
  displayName,
  intelligenceRating,
});

/** Names and ratings for the models that the service lists. The first matching pattern counts. */
export const MODEL_DISPLAY_PATTERNS: readonly DisplayPattern[] = [
  shown(/^vantre-small$/i, "Small", 3),
  shown(/^vantre-xlarge$/i, "XLarge", 5),
  shown(/^vantre-large$/i, "Large", 4),
  shown(/^vantre-medium$/i, "Medium", 4),
  shown(/kimi.*k2/i, "Kimi K2.6", 5),
  shown(/minimax.*m2/i, "MiniMax M2.5", 5),
  shown(/devstral-small/i, "Devstral 2 Small", 4),
  shown(/devstral-large/i, "Devstral 2 Large", 5),
  shown(/devstral/i, "Devstral 2 Large", 5),
  shown(/qwen.*32b/i, "Qwen 32B", 3),
  shown(/qwen.*72b/i, "Qwen 72B", 4),
  shown(/qwen-coder/i, "Qwen3 Coder", 5),
  shown(/qwen.*coder/i, "Qwen Coder", 3),
  shown(/qwen/i, "Qwen", 3),
  shown(/gpt-?oss.*120b/i, "GPT-OSS 120B", 3),
  shown(/gpt-?oss/i, "GPT-OSS", 3),
  shown(/llama.*70b/i, "Llama 70B", 4),
  shown(/llama.*8b/i, "Llama 8B", 2),
  shown(/llama/i, "Llama", 3),
  shown(/codestral/i, "Codestral", 3),
  shown(/mistral.*large/i, "Mistral Large", 4),
  shown(/mistral.*medium/i, "Mistral Medium", 3),
  shown(/mistral.*small/i, "Mistral Small", 2),
  shown(/mistral/i, "Mistral", 3),
];
