import { hostText, type ModelPreset, parseJsonRecord, ROUTINE_FAILURE_MESSAGES } from "../../../contract";
import { isLocalPreset, resolveEffectiveMainPreset, toModelRef } from "../../catalogue";
import { getActiveMainPreset, resolveStoredPreset, useGlobalStore } from "../../core";
import { showLocalServer } from "../../models";
import { modelPresetLabel } from "../texts/labels";

/** A choice as it can run now. Null when only another model could take its place: in a run nobody would see that. */
function usable(choice: Partial<ModelPreset> | null): ModelPreset | null {
  if (!choice) return getActiveMainPreset();
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  // The default is kept by its ids alone.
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
 * The routine's own model, or the default one when it names none. That is read from the host: this page may take
 * another in its place as long as it hasn't looked for a model server on this machine. Throws the run's note.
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
