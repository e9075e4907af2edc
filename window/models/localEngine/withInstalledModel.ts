import type { ModelPreset } from "../../../contract";
import { isLocalModelId, localModelId } from "../../catalogue";
import { useLocalEngineStore } from "./localEngineStore";

/**
 * Completes a saved choice of a local model. Until a server lists the model, only its id is known; the installed file
 * supplies the rest.
 */
export function withInstalledModel(preset: ModelPreset | null): ModelPreset | null {
  if (!preset || !isLocalModelId(preset.model)) return preset;
  const found = useLocalEngineStore
    .getState()
    .installed?.find(({ path }) => path && localModelId(preset.provider_id, path) === preset.model_id);
  return found?.path ? { ...preset, model: found.path, displayName: found.displayName } : preset;
}
