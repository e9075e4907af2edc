/*
 * Declares the Deepseek provider by handing shared defaults and a compact row for each model to
 * describeModels, which expands them into full model records.
 */
import type { ModelProvider } from "../../../contract";
import { DEEPSEEK_CAPABILITIES } from "./capabilities";
import { describeModels } from "./describeModels";

/**
 * Capabilities are left out here, so each row has to bring its own set in its last element.
 */
const COMMON = {
  temperature: 0,
  supportsReasoningEffort: false,
  supportsWebSearch: false,
  visionEnabled: false,
};

export const DEEPSEEK_PROVIDER: ModelProvider = {
  id: "9",
  name: "Deepseek",
  apiEndpoint: "https://api.deepseek.com/v1",
  apiKey: "",
  isPredefined: true,
  models: describeModels(COMMON, [
    [
      "9b",
      "deepseek-reasoner",
      "Deepseek Reasoner",
      [128_000, 64_000],
      [0.55, 2.19],
      3,
      {
        capabilities: { ...DEEPSEEK_CAPABILITIES, requiresReasoningContentWithToolCalls: true },
      },
    ],
    [
      "9a",
      "deepseek-chat",
      "Deepseek Chat",
      [64_000, 4096],
      [0.27, 1.1],
      3,
      {
        capabilities: { ...DEEPSEEK_CAPABILITIES, supportsReasoning: false },
      },
    ],
  ]),
};
