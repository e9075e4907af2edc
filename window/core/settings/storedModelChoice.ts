import type { ModelLadderEntry, ModelPreset, ModelSelection } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import { getStoreApi } from "./host";

/** The ladder of models that the task-graph orchestrator climbs while the user has set none. */
export const DEFAULT_ORCHESTRATION_MODELS: readonly ModelLadderEntry[] = [
  "vantre-small",
  "vantre-medium",
  "vantre-medium",
  "vantre-large",
  "vantre-xlarge",
].map((modelId) => ({ providerId: "vantre", modelId }));

/** A chosen model as the settings store keeps it: what else belongs to it is looked up when it is read. */
export const toStoredModelChoice = (
  preset: (ModelSelection & Pick<ModelPreset, "reasoning_effort">) | null | undefined,
): ModelLadderEntry | null =>
  preset?.provider_id && preset.model_id
    ? {
        providerId: preset.provider_id,
        modelId: preset.model_id,
        ...(preset.reasoning_effort ? { reasoningEffort: preset.reasoning_effort } : {}),
      }
    : null;

/** Keeps the model that new chats start with. */
export async function saveDefaultMainModelPreset(preset: ModelPreset | null): Promise<boolean> {
  const store = getStoreApi();
  if (!store) {
    logger.warn(LogCategory.STORE_SYNC, "storeAPI not available, cannot save default main model preset");
    return false;
  }
  try {
    await store.set("selectedModelPreset", toStoredModelChoice(preset));
    return true;
  } catch (error) {
    logger.error(LogCategory.STORE_SYNC, "Failed to save default main model preset: {}", String(error));
    return false;
  }
}
