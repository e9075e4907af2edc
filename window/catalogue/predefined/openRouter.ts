/*
 * Lists the models offered through OpenRouter, with COMMON as the baseline for each row. SEES and
 * WANTS_REASONING_BACK are ready-made overrides for rows that differ from it.
 */
import type { ModelProvider, ProviderModel } from "../../../contract";
import { TEXT_TOOLS_CAPABILITIES } from "./capabilities";
import { describeModels } from "./describeModels";

const COMMON = {
  temperature: 0.6,
  supportsReasoningEffort: false,
  supportsWebSearch: false,
  visionEnabled: false,
  capabilities: TEXT_TOOLS_CAPABILITIES,
};
/**
 * Image input is recorded twice, on the model and in its capabilities, so both flags change
 * together.
 */
const SEES: Partial<ProviderModel> = {
  visionEnabled: true,
  capabilities: { ...TEXT_TOOLS_CAPABILITIES, supportsImage: true },
};
/**
 * This and SEES each replace the whole capabilities object. Spreading one after the other would
 * drop the first one's change, so a model that needs both needs a combined object.
 */
const WANTS_REASONING_BACK: Partial<ProviderModel> = {
  capabilities: { ...TEXT_TOOLS_CAPABILITIES, requiresReasoningContentWithToolCalls: true },
};

/**
 * Rows without a last element, such as GLM 5.2, keep COMMON as it is.
 */
export const OPENROUTER_PROVIDER: ModelProvider = {
  id: "3",
  name: "OpenRouter",
  apiEndpoint: "https://openrouter.ai/api/v1/",
  apiKey: "",
  isPredefined: true,
  hasFixedEndpoint: true,
  models: describeModels(COMMON, [
    ["3h", "moonshotai/kimi-k3", "Kimi K3", [1_048_576, 131_072], [3, 15], 5, SEES],
    ["3i", "x-ai/grok-4.5", "Grok 4.5", [500_000, 131_072], [2, 6], 5, SEES],
    [
      "3j",
      "deepseek/deepseek-v4-pro",
      "DeepSeek V4 Pro",
      [1_048_576, 384_000],
      [0.435, 0.87],
      4,
      WANTS_REASONING_BACK,
    ],
    [
      "3k",
      "deepseek/deepseek-v4-flash",
      "DeepSeek V4 Flash",
      [1_048_576, 393_216],
      [0.14, 0.28],
      3,
      WANTS_REASONING_BACK,
    ],
    ["3l", "z-ai/glm-5.2", "GLM 5.2", [1_048_576, 262_144], [0.76, 2.42], 5],
    ["3m", "minimax/minimax-m3", "MiniMax M3", [1_048_576, 512_000], [0.3, 1.2], 4, SEES],
    ["3n", "qwen/qwen3.8-max", "Qwen3.8 Max", [1_000_000, 131_072], [2, 6], 5, SEES],
    ["3o", "qwen/qwen3.7-plus", "Qwen3.7 Plus", [1_000_000, 131_072], [0.32, 1.28], 4, SEES],
    ["3p", "qwen/qwen3.7-flash", "Qwen3.7 Flash", [1_000_000, 65_536], [0.03, 0.13], 3, SEES],
  ]),
};
