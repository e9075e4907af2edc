/*
 * Describes Anthropic as a built-in provider, with its endpoint, an empty key and its models,
 * which `describeModels` makes from shared values and short rows.
 */
import type { ModelProvider } from "../../../contract";
import { ANTHROPIC_CAPABILITIES } from "./capabilities";
import { describeModels } from "./describeModels";

const COMMON = {
  temperature: 1,
  supportsReasoningEffort: true,
  supportsWebSearch: true,
  visionEnabled: true,
  featured: true,
  isPredefined: true,
  capabilities: ANTHROPIC_CAPABILITIES,
};

/**
 * The first model spreads the shared capabilities and replaces only the allowed efforts, which
 * adds "max". The names also serve as keys in `modelTiers.ts`: a model with a price but no row
 * there scores 0.
 */
export const ANTHROPIC_PROVIDER: ModelProvider = {
  id: "1",
  name: "Anthropic",
  apiEndpoint: "https://api.anthropic.com/v1/messages",
  apiKey: "",
  isPredefined: true,
  models: describeModels(COMMON, [
    [
      "1l",
      "claude-opus-4-6",
      "Opus 4.6",
      [200_000, 128_000],
      [5, 25],
      5,
      {
        capabilities: {
          ...ANTHROPIC_CAPABILITIES,
          allowedReasoningEfforts: ["max", "high", "medium", "low"],
        },
      },
    ],
    ["1m", "claude-sonnet-4-6", "Sonnet 4.6", [200_000, 64_000], [3, 15], 4],
    ["1i", "claude-opus-4-5", "Opus 4.5", [200_000, 64_000], [5, 25], 5],
    ["1j", "claude-sonnet-4-5", "Sonnet 4.5", [200_000, 64_000], [3, 15], 4],
    ["1k", "claude-haiku-4-5", "Haiku 4.5", [200_000, 64_000], [1, 5], 3],
  ]),
};
