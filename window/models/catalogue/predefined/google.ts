/*
 * Defines Google as a predefined provider. Models come from `model` with the shared capabilities,
 * and `withMedium` wraps those that need their own list of reasoning efforts.
 */
import type { ModelProvider, ProviderModel } from "../../../../contract";
import { GOOGLE_CAPABILITIES } from "./capabilities";

/**
 * Both pairs depend on their order: total before completion tokens, input before output price.
 */
const model = (
  id: string,
  name: string,
  displayName: string,
  [max_tokens, max_completion_tokens]: [number, number],
  [input_cpm, output_cpm]: [number, number],
  intelligenceRating: number,
): ProviderModel => ({
  id,
  name,
  displayName,
  max_tokens,
  max_completion_tokens,
  input_cpm,
  output_cpm,
  temperature: 0,
  supportsReasoningEffort: true,
  supportsWebSearch: true,
  visionEnabled: true,
  intelligenceRating,
  isPredefined: true,
  capabilities: GOOGLE_CAPABILITIES,
});

/**
 * Returns a copy, so the shared capabilities stay unchanged for the other models. It builds on
 * them and not on those of the given model, so any that a model had of its own would be lost.
 */
const withMedium = (model: ProviderModel): ProviderModel => ({
  ...model,
  capabilities: { ...GOOGLE_CAPABILITIES, allowedReasoningEfforts: ["high", "medium", "low"] },
});

/**
 * The two 3.1 models are wrapped and allow high, medium and low. The 3.0 models keep the shared
 * capabilities as they are.
 */
export const GOOGLE_PROVIDER: ModelProvider = {
  id: "03",
  name: "Google",
  apiEndpoint: "https://generativelanguage.googleapis.com/v1beta/models/",
  apiKey: "",
  isPredefined: true,
  models: [
    withMedium(model("03h", "gemini-3.1-pro-preview", "Gemini 3.1 Pro", [1_000_000, 64_000], [2, 12], 5)),
    withMedium(
      model(
        "03i",
        "gemini-3.1-flash-lite-preview",
        "Gemini 3.1 Flash Lite",
        [1_000_000, 64_000],
        [0.25, 1.5],
        3,
      ),
    ),
    model("03g", "gemini-3-pro-preview", "Gemini 3.0 Pro", [1_000_000, 64_000], [2, 12], 5),
    model("03f", "gemini-3-flash-preview", "Gemini 3.0 Flash", [1_048_576, 65_536], [0.5, 3], 4),
  ],
};
