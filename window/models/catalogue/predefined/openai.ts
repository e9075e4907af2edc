/*
 * Defines OpenAI as a predefined provider. Each entry describes its reasoning in a `Reasoning`
 * object, often built by `high`, and `model` spreads that over the fields of the finished model:
 * the starting effort, the ratings and the capabilities.
 */
import type { ModelProvider, ProviderModel, ReasoningEffort } from "../../../../contract";
import { OPENAI_CAPABILITIES } from "./capabilities";

/**
 * What differs between the models in reasoning. It exists only while the list is built.
 */
interface Reasoning {
  /** the effort that requests start with; without one, the default of the capabilities */
  preset?: ReasoningEffort;
  /**
   * Replaces the list in the shared capabilities and isn't merged with it.
   */
  allowed: ReasoningEffort[];
  /**
   * Goes into the capabilities, whereas `preset` is set on the model itself.
   */
  default: ReasoningEffort;
  /**
   * Ratings by effort. They may leave out an allowed effort, as GPT-5.4 does with "none";
   * `intelligenceRating` is set in any case.
   */
  ratings?: Partial<Record<ReasoningEffort, number>>;
}

/**
 * A missing `preset` or `ratings` leaves its key out instead of setting it to undefined. GPT-5
 * nano has neither, so it gets no `reasoning_effort`, only the default "low" in its capabilities.
 */
const model = (
  id: string,
  name: string,
  displayName: string,
  max_tokens: number,
  [input_cpm, output_cpm]: [number, number],
  intelligenceRating: number,
  reasoning: Reasoning,
  featured = true,
): ProviderModel => ({
  id,
  name,
  displayName,
  max_tokens,
  max_completion_tokens: 128_000,
  input_cpm,
  output_cpm,
  temperature: 1,
  ...(reasoning.preset ? { reasoning_effort: reasoning.preset } : {}),
  supportsReasoningEffort: true,
  supportsWebSearch: true,
  visionEnabled: true,
  intelligenceRating,
  ...(reasoning.ratings ? { intelligenceRatingByReasoning: reasoning.ratings } : {}),
  featured,
  isPredefined: true,
  capabilities: {
    ...OPENAI_CAPABILITIES,
    allowedReasoningEfforts: reasoning.allowed,
    defaultReasoningEffort: reasoning.default,
  },
});

/**
 * For models that both start with and default to "high". That effort should therefore be in
 * `allowed`, which nothing here checks.
 */
const high = (allowed: ReasoningEffort[], ratings: Partial<Record<ReasoningEffort, number>>): Reasoning => ({
  preset: "high",
  allowed,
  default: "high",
  ratings,
});
/**
 * Several models share this array, so changing it in place would change them all.
 */
const EVERY_EFFORT: ReasoningEffort[] = ["xhigh", "high", "medium", "low", "none"];

/**
 * The two nano models pass false as the last argument, since `featured` is true otherwise. They
 * also write out their reasoning, because `high` would make them start with "high" instead of
 * "low".
 */
export const OPENAI_PROVIDER: ModelProvider = {
  id: "2",
  name: "OpenAI",
  apiEndpoint: "https://api.openai.com/v1/",
  apiKey: "",
  isPredefined: true,
  models: [
    model(
      "2b3",
      "gpt-5.4",
      "GPT-5.4",
      1_000_000,
      [2.5, 15],
      4,
      high(EVERY_EFFORT, { xhigh: 5, high: 4, medium: 4, low: 3 }),
    ),
    model(
      "2f",
      "gpt-5.4-mini",
      "GPT-5.4 mini",
      400_000,
      [0.75, 4.5],
      3,
      high(EVERY_EFFORT, { xhigh: 4, high: 3, medium: 3, low: 2 }),
    ),
    model(
      "2e2",
      "gpt-5.4-nano",
      "GPT-5.4 nano",
      400_000,
      [0.2, 1.25],
      2,
      {
        preset: "low",
        allowed: EVERY_EFFORT,
        default: "low",
        ratings: { xhigh: 3, high: 3, medium: 2, low: 2, none: 1 },
      },
      false,
    ),
    model(
      "2a",
      "gpt-5.2-pro",
      "GPT-5.2 pro",
      400_000,
      [21, 168],
      5,
      high(["xhigh", "high", "medium"], { xhigh: 5, high: 5, medium: 4 }),
    ),
    model(
      "2b2",
      "gpt-5.2",
      "GPT-5.2",
      400_000,
      [1.75, 14],
      5,
      high(EVERY_EFFORT, { xhigh: 5, high: 5, medium: 4, low: 4, none: 3 }),
    ),
    model(
      "2c2",
      "gpt-5.2-codex",
      "GPT-5.2 Codex",
      400_000,
      [1.75, 14],
      4,
      high(["xhigh", "high", "medium", "low"], { high: 4, medium: 4, low: 3 }),
    ),
    model(
      "2b",
      "gpt-5.1",
      "GPT-5.1",
      400_000,
      [1.25, 10],
      4,
      high(["high", "medium", "low", "none"], { high: 4, medium: 4, low: 3, none: 3 }),
    ),
    model(
      "2d",
      "gpt-5.1-codex-mini",
      "GPT-5.1 Codex mini",
      400_000,
      [0.25, 2],
      3,
      high(["high", "medium", "low"], { high: 3, medium: 3, low: 2 }),
    ),
    model(
      "2e",
      "gpt-5-nano",
      "GPT-5 nano",
      400_000,
      [0.05, 0.4],
      2,
      { allowed: ["high", "medium", "low"], default: "low" },
      false,
    ),
  ],
};
