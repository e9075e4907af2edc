import type { ModelPreset } from "../../../contract";
import { validateOrFallback } from "../../catalogue";
import { useAuthStore } from "../account/accountStore";
import { useGlobalStore } from "./store";

/** The default main model if it's available, else a replacement or null. */
export function getActiveMainPreset(): ModelPreset | null {
  const { defaultMainModelPreset, providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const { unlimitedTier } = useAuthStore.getState();
  return validateOrFallback(defaultMainModelPreset, providers, apiKeyValidationStatus, "main", unlimitedTier)
    .preset;
}

/** The helper model if it's available, else a replacement or null. */
export function getActiveMergePreset(): ModelPreset | null {
  const { selectedMergeModelPreset, providers, apiKeyValidationStatus } = useGlobalStore.getState();
  return validateOrFallback(selectedMergeModelPreset, providers, apiKeyValidationStatus, "merge").preset;
}
