import type { ModelLadderEntry, ModelPreset, ModelSelection } from "../../../contract";
import { LogCategory, logger } from "../../logger";
import { getStoreApi } from "./host";

/** In the list of models for the task graph, this entry stands for the model of the plan's chat. */
export const CHATS_MODEL: ModelLadderEntry = { providerId: "", modelId: "" };

/** The list of models if the user has set none. */
export const DEFAULT_ORCHESTRATION_MODELS: readonly ModelLadderEntry[] = [CHATS_MODEL, CHATS_MODEL];

/** The part of a chosen model that is stored. All other data is looked up when the choice is read. */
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

/** Stores the model with which new chats start. */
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
