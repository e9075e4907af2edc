import type { ModelPreset } from "../../../contract";
import { isLocalModelId, localModelId } from "../../catalogue";
import { useLocalEngineStore } from "./localEngineStore";

/** A saved choice is only an id until a server lists its model. An installed file tells it without one. */
export function withInstalledModel(preset: ModelPreset | null): ModelPreset | null {
  if (!preset || !isLocalModelId(preset.model)) return preset;
  const found = useLocalEngineStore
    .getState()
    .installed?.find(({ path }) => path && localModelId(preset.provider_id, path) === preset.model_id);
  return found?.path ? { ...preset, model: found.path, displayName: found.displayName } : preset;
}
