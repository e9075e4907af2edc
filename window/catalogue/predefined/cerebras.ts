/*
 * Describes Cerebras as a built-in provider, whose models share text-only capabilities with tool
 * use. Single models override these where they differ.
 */
import type { ModelProvider } from "../../../contract";
import { TEXT_TOOLS_CAPABILITIES } from "./capabilities";
import { describeModels } from "./describeModels";

/**
 * There is no shared temperature, so each model below brings its own.
 */
const COMMON = {
  supportsReasoningEffort: false,
  supportsWebSearch: false,
  visionEnabled: false,
  featured: true,
  capabilities: TEXT_TOOLS_CAPABILITIES,
};
const QWEN_SAMPLING = { temperature: 0.6, top_p: 0.95 };

/**
 * For "qwen-3-32b", reasoning is enabled in several fields together: the effort "on", the support
 * flag and the capabilities, whose type "on-off" fits that effort. The other Qwen model takes only
 * the sampling values.
 */
export const CEREBRAS_PROVIDER: ModelProvider = {
  id: "8",
  name: "Cerebras",
  apiEndpoint: "https://api.cerebras.ai/v1/",
  apiKey: "",
  isPredefined: true,
  models: describeModels(COMMON, [
    ["8a", "zai-glm-4.7", "ZAI GLM 4.7 (preview)", [131_072, 8192], [2.25, 2.75], 4, { temperature: 0.7 }],
    ["8b", "gpt-oss-120b", "GPT-OSS 120B", [131_072, 8192], [0.35, 0.75], 3, { temperature: 0 }],
    [
      "8c",
      "qwen-3-32b",
      "Qwen 3 32B",
      [131_072, 8192],
      [0.4, 0.8],
      3,
      {
        ...QWEN_SAMPLING,
        reasoning_effort: "on",
        supportsReasoningEffort: true,
        capabilities: { ...TEXT_TOOLS_CAPABILITIES, supportsReasoning: true, reasoningType: "on-off" },
      },
    ],
    [
      "8d",
      "qwen-3-235b-a22b-instruct-2507",
      "Qwen 3 235B Instruct (preview)",
      [131_072, 8192],
      [0.6, 1.2],
      4,
      QWEN_SAMPLING,
    ],
  ]),
};
