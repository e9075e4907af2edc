/*
 * Builds the predefined entry for the hosted provider from four fixed models. One helper joins
 * each model's looked-up token budget with the prices, rating and capabilities given here, and
 * puts the same flags on all of them.
 */
import type { ModelCapabilities, ModelProvider, ProviderModel } from "../../../../contract";
import { VANTRE_MODEL_BUDGETS, type VantreModelId } from "../vantreModels";
import { VANTRE_BASE_CAPABILITIES, VANTRE_VIDEO_CAPABILITIES } from "./capabilities";

/**
 * The id equals the name, so it stays the same from one start to the next. The price pair is input
 * first, then output: [0.43, 2.58] gives input_cpm 0.43 and output_cpm 2.58. What stands after the
 * budget spread would win over a budget field of the same name.
 */
const model = (
  name: VantreModelId,
  displayName: string,
  [input_cpm, output_cpm]: [number, number],
  intelligenceRating: number,
  capabilities: ModelCapabilities,
): ProviderModel => ({
  id: name,
  name,
  displayName,
  ...VANTRE_MODEL_BUDGETS[name],
  input_cpm,
  output_cpm,
  deferSamplingToGateway: true,
  visionEnabled: true,
  intelligenceRating,
  featured: true,
  isPredefined: true,
  capabilities,
});

/** The maker's hosted service. There is none yet, so its address leads nowhere. */
export const VANTRE_PROVIDER: ModelProvider = {
  id: "vantre",
  name: "Vantre",
  apiEndpoint: "https://api.vantre.invalid",
  apiKey: "",
  isPredefined: true,
  hasFixedEndpoint: true,
  supportsModelFetch: true,
  isVantreProvider: true,
  models: [
    model("vantre-xlarge", "XLarge", [0.5, 2.5], 5, VANTRE_BASE_CAPABILITIES),
    model("vantre-large", "Large", [0.43, 2.58], 4, VANTRE_VIDEO_CAPABILITIES),
    model("vantre-medium", "Medium", [0.3, 2.4], 4, VANTRE_VIDEO_CAPABILITIES),
    model("vantre-small", "Small", [0.1, 0.3], 3, VANTRE_VIDEO_CAPABILITIES),
  ],
};
