/*
 * Turns the models from the settings into presets, looked up afresh on each call. An entry that
 * can't be used stays in the list as null, so the others keep their positions.
 */
import type { ModelLadderEntry, ModelPreset } from "../../../contract";
import { buildPreset, isProviderValid } from "../../catalogue";
import { DEFAULT_ORCHESTRATION_MODELS, useGlobalStore } from "../../core";

/** The model for each attempt at a task; null if it no longer exists or its provider can't be called. */
export function readLadder(): (ModelPreset | null)[] {
  const { orchestrationModels } = useGlobalStore.getState();
  // An empty list in the settings means the default models, not none.
  return (orchestrationModels.length ? orchestrationModels : DEFAULT_ORCHESTRATION_MODELS).map(resolveEntry);
}

function resolveEntry({ providerId, modelId, reasoningEffort }: ModelLadderEntry): ModelPreset | null {
  const { providers, apiKeyValidationStatus } = useGlobalStore.getState();
  const provider = providers.find(({ id }) => id === providerId);
  const wanted = modelId.toLowerCase();
  // The entry may hold an id or a display name, in any case.
  const model = provider?.models.find(
    ({ id, name }) => id.toLowerCase() === wanted || name.toLowerCase() === wanted,
  );
  if (!provider || !model || !isProviderValid(apiKeyValidationStatus, provider)) return null;
  return { ...buildPreset(provider, model), ...(reasoningEffort && { reasoning_effort: reasoningEffort }) };
}
