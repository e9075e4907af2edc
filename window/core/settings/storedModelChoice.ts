import type { ModelLadderEntry, ModelPreset, ModelSelection } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import { getStoreApi } from "./host";

/** A rung of the task-graph orchestrator's ladder on which the plan's chat lends its own model. */
export const CHATS_MODEL: ModelLadderEntry = { providerId: "", modelId: "" };

/** The ladder while the user has set none. */
export const DEFAULT_ORCHESTRATION_MODELS: readonly ModelLadderEntry[] = [CHATS_MODEL, CHATS_MODEL];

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
