/*
 * Defines Anthropic as a predefined provider with its models. The `model` helper holds what the
 * entries share, and the list gives what differs.
 */
import type { ModelProvider, ProviderModel } from "../../../../contract";
import { ANTHROPIC_CAPABILITIES } from "./capabilities";

/**
 * The price pair is in the order input, output. The models share one capabilities object, so an
 * entry that differs needs a copy instead of a change to it.
 */
const model = (
  id: string,
  name: string,
  displayName: string,
  max_completion_tokens: number,
  [input_cpm, output_cpm]: [number, number],
  intelligenceRating: number,
): ProviderModel => ({
  id,
  name,
  displayName,
  max_tokens: 200_000,
  max_completion_tokens,
  input_cpm,
  output_cpm,
  temperature: 1,
  supportsReasoningEffort: true,
  supportsWebSearch: true,
  visionEnabled: true,
  intelligenceRating,
  featured: true,
  isPredefined: true,
  capabilities: ANTHROPIC_CAPABILITIES,
});

/**
 * In the first entry, `capabilities` must follow the spread, or the shared ones would win. Its
 * copy sets the allowed efforts to four, "max" among them.
 */
export const ANTHROPIC_PROVIDER: ModelProvider = {
  id: "1",
  name: "Anthropic",
  apiEndpoint: "https://api.anthropic.com/v1/messages",
  apiKey: "",
  isPredefined: true,
  models: [
    {
      ...model("1l", "claude-opus-4-6", "Opus 4.6", 128_000, [5, 25], 5),
      capabilities: { ...ANTHROPIC_CAPABILITIES, allowedReasoningEfforts: ["max", "high", "medium", "low"] },
    },
    model("1m", "claude-sonnet-4-6", "Sonnet 4.6", 64_000, [3, 15], 4),
    model("1i", "claude-opus-4-5", "Opus 4.5", 64_000, [5, 25], 5),
    model("1j", "claude-sonnet-4-5", "Sonnet 4.5", 64_000, [3, 15], 4),
    model("1k", "claude-haiku-4-5", "Haiku 4.5", 64_000, [1, 5], 3),
  ],
};
