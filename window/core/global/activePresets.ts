import type { ModelPreset } from "../../../contract";
import { validateOrFallback } from "../../catalogue";
import { useAuthStore } from "../account/accountStore";
import { useGlobalStore } from "./store";

/** The default main model as it can be used now; it may be another in its place, or none. */
export function getActiveMainPreset(): ModelPreset | null {
  const { defaultMainModelPreset, providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const { unlimitedTier } = useAuthStore.getState();
  return validateOrFallback(defaultMainModelPreset, providers, apiKeyValidationStatus, "main", unlimitedTier)
    .preset;
}

/** The helper model as it can be used now. */
export function getActiveMergePreset(): ModelPreset | null {
  const { selectedMergeModelPreset, providers, apiKeyValidationStatus } = useGlobalStore.getState();
  return validateOrFallback(selectedMergeModelPreset, providers, apiKeyValidationStatus, "merge").preset;
}
