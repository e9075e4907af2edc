import { hostText, type ModelPreset, parseJsonRecord, ROUTINE_FAILURE_MESSAGES } from "../../../contract";
import { isLocalPreset, resolveEffectiveMainPreset, toModelRef } from "../../catalogue";
import { getActiveMainPreset, resolveStoredPreset, useGlobalStore } from "../../core";
import { showLocalServer } from "../../models";
import { modelPresetLabel } from "../texts/labels";

/**
 * Completes a choice of model for a call. Returns null if the model can't be used, and never a substitute,
 * because nobody would notice it.
 */
function usable(choice: Partial<ModelPreset> | null): ModelPreset | null {
  if (!choice) return getActiveMainPreset();
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  // The stored default contains only ids.
  const wanted = choice.model ? (choice as ModelPreset) : resolveStoredPreset(choice, providers);
  const { effectivePreset, intendedPreset } = resolveEffectiveMainPreset(
    wanted,
    providers,
    apiKeyValidationStatus,
  );
  const isOwn =
    effectivePreset?.provider_id === intendedPreset?.provider_id &&
    effectivePreset?.model_id === intendedPreset?.model_id;
  return isOwn ? effectivePreset : null;
}

/**
 * Returns the routine's own model, or the default one. The default is read from the host, because this page
 * may still use a substitute until it has looked for local model servers. If the model can't be used, it
 * throws an error whose text becomes the run's note.
 */
export async function chooseRunModel(json: string | null): Promise<ModelPreset> {
  const choice =
    parseJsonRecord<Partial<ModelPreset>>(json) ??
    ((await window.storeAPI.get("selectedModelPreset")) as Partial<ModelPreset> | null);
  if (!usable(choice)) await showLocalServer().catch(() => {});
  const preset = usable(choice);
  if (preset) return preset;
  const { providers } = useGlobalStore.getState();
  const wanted = { ...choice, ...toModelRef(choice) };
  const name = modelPresetLabel(wanted, providers);
  if (!name) throw new Error(ROUTINE_FAILURE_MESSAGES.noModel);
  throw new Error(
    hostText(isLocalPreset(wanted, providers) ? "runServerAway" : "runModelGone", { model: name }),
  );
}
