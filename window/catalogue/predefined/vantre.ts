/*
 * Declares the Vantre provider, whose rows are built by model from an id, names, prices and a
 * rating, then expanded by describeModels.
 */
import type { ModelProvider } from "../../../contract";
import { VANTRE_MODEL_BUDGETS, type VantreModelId } from "../vantreModels";
import { VANTRE_BASE_CAPABILITIES, VANTRE_VIDEO_CAPABILITIES } from "./capabilities";
import { describeModels, type ModelRow } from "./describeModels";

const COMMON = { deferSamplingToGateway: true, visionEnabled: true, featured: true, isPredefined: true };

function model(
  id: VantreModelId,
  displayName: string,
  dollarsPerMillion: [number, number],
  rating: number,
  capabilities = VANTRE_VIDEO_CAPABILITIES,
): ModelRow {
  // The token limits come from the shared budget table, so an id needs an entry there before it
  // can be listed here.
  const { max_tokens, max_completion_tokens } = VANTRE_MODEL_BUDGETS[id];
  // The id also serves as the name. The default choice looks up hosted models by name, so the two
  // have to stay equal.
  return [
    id,
    id,
    displayName,
    [max_tokens, max_completion_tokens],
    dollarsPerMillion,
    rating,
    { capabilities },
  ];
}

/** The maker's hosted service. It doesn't exist yet, so the address leads nowhere. */
export const VANTRE_PROVIDER: ModelProvider = {
  id: "vantre",
  name: "Vantre",
  apiEndpoint: "https://api.vantre.invalid",
  apiKey: "",
  isPredefined: true,
  hasFixedEndpoint: true,
  supportsModelFetch: true,
  isVantreProvider: true,
  models: describeModels(COMMON, [
    model("vantre-xlarge", "XLarge", [0.5, 2.5], 5, VANTRE_BASE_CAPABILITIES),
    model("vantre-large", "Large", [0.43, 2.58], 4),
    model("vantre-medium", "Medium", [0.3, 2.4], 4),
    model("vantre-small", "Small", [0.1, 0.3], 3),
  ]),
};
