/*
 * Defines Cerebras as a predefined provider. `model` fills in the shared limits and switches off
 * reasoning, web search and vision, and an entry that differs overrides this after the spread.
 */
import type { ModelProvider, ProviderModel } from "../../../../contract";
import { TEXT_TOOLS_CAPABILITIES } from "./capabilities";

/**
 * `sampling` is spread into the result, so a model without `top_p` has no such key at all.
 */
const model = (
  id: string,
  name: string,
  displayName: string,
  sampling: { temperature: number; top_p?: number },
  [input_cpm, output_cpm]: [number, number],
  intelligenceRating: number,
): ProviderModel => ({
  id,
  name,
  displayName,
  max_tokens: 131_072,
  max_completion_tokens: 8192,
  input_cpm,
  output_cpm,
  ...sampling,
  supportsReasoningEffort: false,
  supportsWebSearch: false,
  visionEnabled: false,
  intelligenceRating,
  featured: true,
  capabilities: TEXT_TOOLS_CAPABILITIES,
});

/**
 * Qwen 3 32B is the one entry with reasoning. It needs the flag, the starting value "on" and its
 * own capabilities of the type "on-off" together, since the helper sets the opposite.
 */
export const CEREBRAS_PROVIDER: ModelProvider = {
  id: "8",
  name: "Cerebras",
  apiEndpoint: "https://api.cerebras.ai/v1/",
  apiKey: "",
  isPredefined: true,
  models: [
    model("8a", "zai-glm-4.7", "ZAI GLM 4.7 (preview)", { temperature: 0.7 }, [2.25, 2.75], 4),
    model("8b", "gpt-oss-120b", "GPT-OSS 120B", { temperature: 0 }, [0.35, 0.75], 3),
    {
      ...model("8c", "qwen-3-32b", "Qwen 3 32B", { temperature: 0.6, top_p: 0.95 }, [0.4, 0.8], 3),
      reasoning_effort: "on",
      supportsReasoningEffort: true,
      capabilities: { ...TEXT_TOOLS_CAPABILITIES, supportsReasoning: true, reasoningType: "on-off" },
    },
    model(
      "8d",
      "qwen-3-235b-a22b-instruct-2507",
      "Qwen 3 235B Instruct (preview)",
      { temperature: 0.6, top_p: 0.95 },
      [0.6, 1.2],
      4,
    ),
  ],
};
