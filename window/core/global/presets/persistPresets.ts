import type { ModelPreset } from "../../../../contract";
import { toSelection } from "../../../catalogue";
import { LogCategory, logger } from "../../../logger";
import { getProjectStoreState } from "../../project/currentProject";
import { getStoreApi } from "../../settings/host";
import { saveDefaultMainModelPreset, toStoredModelChoice } from "../../settings/storedModelChoice";
import { isSameValue } from "../isSameValue";
import type { ReconciledPresets } from "./reconcilePresets";

/**
 * Stores the presets whose model or effort has changed. Storing an unchanged helper model could overwrite
 * that of the open project, which may not be loaded yet.
 */
export function persistReconciledPresets(before: ReconciledPresets, changed: ReconciledPresets): void {
  const { selectedMergeModelPreset: merge, defaultMainModelPreset: main } = changed;
  if (merge !== undefined && !isSameValue(toSelection(merge), toSelection(before.selectedMergeModelPreset)))
    void persistMergeModelPreset(merge);
  const wasMain = toStoredModelChoice(before.defaultMainModelPreset);
  if (main !== undefined && !isSameValue(toStoredModelChoice(main), wasMain))
    void saveDefaultMainModelPreset(main);
}

/**
 * Stores the helper model for the project, and then as the default for others. If another project was opened
 * meanwhile, the default stays as it was.
 */
export async function persistMergeModelPreset(
  preset: ModelPreset | null,
  projectPath = getProjectStoreState()?.currentProjectPath ?? null,
): Promise<void> {
  const host = globalThis.window?.hostAPI;
  host?.onMergeModelUpdate(preset, projectPath).catch(() => {});
  const store = getStoreApi();
  if (!store) {
    logger.warn(LogCategory.STORE_SYNC, "storeAPI not available, cannot save merge model preset");
    return;
  }
  const choice = toStoredModelChoice(
    preset && { provider_id: preset.provider_id, model_id: preset.model_id },
  );
  if (projectPath) {
    try {
      await host?.projectSetMergeModel(projectPath, choice && toSelection(preset));
    } catch (error) {
      logger.warn(
        LogCategory.STORE_SYNC,
        "Failed to persist merge model to project-metadata: {}",
        String(error),
      );
    }
    if (getProjectStoreState()?.currentProjectPath !== projectPath) {
      logger.info(
        LogCategory.STORE_SYNC,
        "The project changed during the save; the helper model stays with it",
      );
      return;
    }
  }
  try {
    await store.set("selectedMergeModelPreset", choice);
    logger.info(LogCategory.STORE_SYNC, "Persisted selectedMergeModelPreset");
  } catch (error) {
    const message = projectPath
      ? "Helper model stored with the project only; the others follow with the next save: {}"
      : "Failed to save merge model preset: {}";
    logger.error(LogCategory.STORE_SYNC, message, String(error));
  }
}
