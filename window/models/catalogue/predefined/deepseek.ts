/*
 * Defines Deepseek as a predefined provider, with a reasoning and a chat model built by one
 * helper.
 */
import type { ModelCapabilities, ModelProvider, ProviderModel } from "../../../../contract";
import { DEEPSEEK_CAPABILITIES } from "./capabilities";

/**
 * Both pairs depend on their order: total before completion tokens, input before output price.
 * `own` is spread last, so it wins over the shared capabilities.
 */
const model = (
  id: string,
  name: string,
  displayName: string,
  [max_tokens, max_completion_tokens]: [number, number],
  [input_cpm, output_cpm]: [number, number],
  own: ModelCapabilities,
): ProviderModel => ({
  id,
  name,
  displayName,
  max_tokens,
  max_completion_tokens,
  input_cpm,
  output_cpm,
  temperature: 0,
  supportsReasoningEffort: false,
  supportsWebSearch: false,
  visionEnabled: false,
  intelligenceRating: 3,
  capabilities: { ...DEEPSEEK_CAPABILITIES, ...own },
});

/**
 * The chat model uses that to set `supportsReasoning` to false, while the reasoner adds a
 * requirement for tool calls.
 */
export const DEEPSEEK_PROVIDER: ModelProvider = {
  id: "9",
  name: "Deepseek",
  apiEndpoint: "https://api.deepseek.com/v1",
  apiKey: "",
  isPredefined: true,
  models: [
    model("9b", "deepseek-reasoner", "Deepseek Reasoner", [128_000, 64_000], [0.55, 2.19], {
      requiresReasoningContentWithToolCalls: true,
    }),
    model("9a", "deepseek-chat", "Deepseek Chat", [64_000, 4096], [0.27, 1.1], { supportsReasoning: false }),
  ],
};
