/*
 * Lists Google's Gemini models as rows that describeModels expands with the fields in COMMON. A
 * row's optional last element overrides those fields, which the 3.1 rows use to set their own
 * reasoning efforts.
 */
import type { ModelProvider, ProviderModel } from "../../../contract";
import { GOOGLE_CAPABILITIES } from "./capabilities";
import { describeModels } from "./describeModels";

const COMMON = {
  temperature: 0,
  supportsReasoningEffort: true,
  supportsWebSearch: true,
  visionEnabled: true,
  isPredefined: true,
  capabilities: GOOGLE_CAPABILITIES,
};
/**
 * Overrides are merged one level deep, so this object replaces the shared capabilities as a whole.
 * Without the spread, the other Google capabilities would be lost.
 */
const WITH_MEDIUM: Partial<ProviderModel> = {
  capabilities: { ...GOOGLE_CAPABILITIES, allowedReasoningEfforts: ["high", "medium", "low"] },
};

export const GOOGLE_PROVIDER: ModelProvider = {
  id: "03",
  name: "Google",
  apiEndpoint: "https://generativelanguage.googleapis.com/v1beta/models/",
  apiKey: "",
  isPredefined: true,
  models: describeModels(COMMON, [
    ["03h", "gemini-3.1-pro-preview", "Gemini 3.1 Pro", [1_000_000, 64_000], [2, 12], 5, WITH_MEDIUM],
    [
      "03i",
      "gemini-3.1-flash-lite-preview",
      "Gemini 3.1 Flash Lite",
      [1_000_000, 64_000],
      [0.25, 1.5],
      3,
      WITH_MEDIUM,
    ],
    ["03g", "gemini-3-pro-preview", "Gemini 3.0 Pro", [1_000_000, 64_000], [2, 12], 5],
    ["03f", "gemini-3-flash-preview", "Gemini 3.0 Flash", [1_048_576, 65_536], [0.5, 3], 4],
  ]),
};
