/*
 * Lists OpenAI's models as rows for describeModels, together with the reasoning efforts that each
 * one accepts. The function efforts builds a row's capabilities, and thinksHard adds a high
 * starting effort and ratings to them. Their result is a row's last element, so it wins over
 * COMMON.
 */
import type { ModelProvider, ProviderModel, ReasoningEffort } from "../../../contract";
import { OPENAI_CAPABILITIES } from "./capabilities";
import { describeModels } from "./describeModels";

/**
 * Capabilities are missing here because they differ by row. Rows are featured unless they say
 * otherwise, as both nano models do.
 */
const COMMON = {
  temperature: 1,
  supportsReasoningEffort: true,
  supportsWebSearch: true,
  visionEnabled: true,
  featured: true,
  isPredefined: true,
};

/**
 * Partial, because a row may leave efforts unrated: GPT-5.4 allows "none" but has no rating for
 * it.
 */
type Ratings = Partial<Record<ReasoningEffort, number>>;

/**
 * Sets the default effort only inside the capabilities. The model's own reasoning_effort is a
 * separate field, which callers add themselves.
 */
const efforts = (
  allowedReasoningEfforts: ReasoningEffort[],
  defaultReasoningEffort: ReasoningEffort,
): Partial<ProviderModel> => ({
  capabilities: { ...OPENAI_CAPABILITIES, allowedReasoningEfforts, defaultReasoningEffort },
});

/** For models with high reasoning effort by default, and with a rating for each effort. */
const thinksHard = (allowed: ReasoningEffort[], ratings: Ratings): Partial<ProviderModel> => ({
  ...efforts(allowed, "high"),
  reasoning_effort: "high",
  intelligenceRatingByReasoning: ratings,
});

/**
 * The rows that use this list share one array, so changing it in place would change them all.
 */
const EVERY: ReasoningEffort[] = ["xhigh", "high", "medium", "low", "none"];

/**
 * Where a row has ratings by effort, its single rating equals the one for its starting effort:
 * GPT-5.4 has 4, the same as for "high".
 */
export const OPENAI_PROVIDER: ModelProvider = {
  id: "2",
  name: "OpenAI",
  apiEndpoint: "https://api.openai.com/v1/",
  apiKey: "",
  isPredefined: true,
  models: describeModels(COMMON, [
    [
      "2b3",
      "gpt-5.4",
      "GPT-5.4",
      [1_000_000, 128_000],
      [2.5, 15],
      4,
      thinksHard(EVERY, { xhigh: 5, high: 4, medium: 4, low: 3 }),
    ],
    [
      "2f",
      "gpt-5.4-mini",
      "GPT-5.4 mini",
      [400_000, 128_000],
      [0.75, 4.5],
      3,
      thinksHard(EVERY, { xhigh: 4, high: 3, medium: 3, low: 2 }),
    ],
    [
      "2e2",
      "gpt-5.4-nano",
      "GPT-5.4 nano",
      [400_000, 128_000],
      [0.2, 1.25],
      2,
      {
        ...efforts(EVERY, "low"),
        reasoning_effort: "low",
        intelligenceRatingByReasoning: { xhigh: 3, high: 3, medium: 2, low: 2, none: 1 },
        featured: false,
      },
    ],
    [
      "2a",
      "gpt-5.2-pro",
      "GPT-5.2 pro",
      [400_000, 128_000],
      [21, 168],
      5,
      thinksHard(["xhigh", "high", "medium"], { xhigh: 5, high: 5, medium: 4 }),
    ],
    [
      "2b2",
      "gpt-5.2",
      "GPT-5.2",
      [400_000, 128_000],
      [1.75, 14],
      5,
      thinksHard(EVERY, { xhigh: 5, high: 5, medium: 4, low: 4, none: 3 }),
    ],
    [
      "2c2",
      "gpt-5.2-codex",
      "GPT-5.2 Codex",
      [400_000, 128_000],
      [1.75, 14],
      4,
      thinksHard(["xhigh", "high", "medium", "low"], { high: 4, medium: 4, low: 3 }),
    ],
    [
      "2b",
      "gpt-5.1",
      "GPT-5.1",
      [400_000, 128_000],
      [1.25, 10],
      4,
      thinksHard(["high", "medium", "low", "none"], { high: 4, medium: 4, low: 3, none: 3 }),
    ],
    [
      "2d",
      "gpt-5.1-codex-mini",
      "GPT-5.1 Codex mini",
      [400_000, 128_000],
      [0.25, 2],
      3,
      thinksHard(["high", "medium", "low"], { high: 3, medium: 3, low: 2 }),
    ],
    [
      "2e",
      "gpt-5-nano",
      "GPT-5 nano",
      [400_000, 128_000],
      [0.05, 0.4],
      2,
      { ...efforts(["high", "medium", "low"], "low"), featured: false },
    ],
  ]),
};
