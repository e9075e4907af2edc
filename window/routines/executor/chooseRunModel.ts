import { GONE_NOTES, type ModelPreset, parseJsonRecord, ROUTINE_FAILURE_MESSAGES } from "../../../contract";
import { resolveEffectiveMainPreset } from "../../catalogue";
import { getActiveMainPreset, useGlobalStore } from "../../core";
import { showLocalServer } from "../../models";
import { modelPresetLabel } from "../texts/labels";

function usable(stored: ModelPreset | null): ModelPreset | null {
  if (!stored) return getActiveMainPreset();
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const { effectivePreset, intendedPreset } = resolveEffectiveMainPreset(
    stored,
    providers,
    apiKeyValidationStatus,
  );
  // In a chat the user sees that another model stands in. Here nobody would.
  const isOwn =
    effectivePreset?.provider_id === intendedPreset?.provider_id &&
    effectivePreset?.model_id === intendedPreset?.model_id;
  return isOwn ? effectivePreset : null;
}

/** The routine's own model, or the default one when it names none. Throws the run's note when that can't be used. */
export async function chooseRunModel(json: string | null): Promise<ModelPreset> {
  const stored = parseJsonRecord<ModelPreset>(json);
  // A page that nobody sees hasn't looked for a model server on this machine yet.
  if (!usable(stored)) await showLocalServer().catch(() => {});
  const preset = usable(stored);
  if (preset) return preset;
  const name = modelPresetLabel(stored, useGlobalStore.getState().providers);
  throw new Error(name ? GONE_NOTES.model(name) : ROUTINE_FAILURE_MESSAGES.noModel);
}
