import type { ModelLadderEntry, ModelPreset } from "../../../../contract";
import { LogCategory, logger } from "../../../logger";
import { useAuthStore } from "../../account/accountStore";
import { stripApiKey } from "../../media/mediaCapabilities";
import { getStoreApi } from "../../settings/host";
import { saveDefaultMainModelPreset } from "../../settings/storedModelChoice";
import { isSameValue } from "../isSameValue";
import { persistMergeModelPreset, persistReconciledPresets } from "../presets/persistPresets";
import { reconcilePresets } from "../presets/reconcilePresets";
import { attachApiKeys } from "../providers/apiKeys";
import type { StoreAccess } from "../state";

/** The models chosen for chats, for side tasks and for the task graph. */
export interface PresetActions {
  /** the helper model; stored for the open project and as the default for all others */
  setSelectedMergeModelPreset(preset: ModelPreset | null): void;
  /** the model with which new chats start */
  setDefaultMainModelPreset(preset: ModelPreset | null): void;
  /** called when the account's tier has changed, since the default models depend on it */
  reconcilePresetsForAuthTier(): void;
  setOrchestrationModels(ladder: ModelLadderEntry[]): void;
}

export const createPresetActions = ({ get, set }: StoreAccess): PresetActions => ({
  setSelectedMergeModelPreset: (preset) => {
    const selectedMergeModelPreset = preset && stripApiKey(preset);
    if (isSameValue(selectedMergeModelPreset, get().selectedMergeModelPreset)) return;
    set({ selectedMergeModelPreset });
    void persistMergeModelPreset(selectedMergeModelPreset);
  },
  setDefaultMainModelPreset: (preset) => {
    set({ defaultMainModelPreset: preset });
    void saveDefaultMainModelPreset(preset);
  },
  reconcilePresetsForAuthTier: () => {
    const state = get();
    const providers = attachApiKeys(state.providers, state.providerApiKeys);
    const changed = reconcilePresets(state, providers, useAuthStore.getState().unlimitedTier);
    if (Object.keys(changed).length === 0) return;
    set(changed);
    persistReconciledPresets(state, changed);
  },
  setOrchestrationModels: (orchestrationModels) => {
    set({ orchestrationModels });
    void saveOrchestrationModels(orchestrationModels);
  },
});

async function saveOrchestrationModels(ladder: ModelLadderEntry[]): Promise<void> {
  const store = getStoreApi();
  if (!store) {
    logger.warn(LogCategory.STORE_SYNC, "storeAPI not available, cannot save orchestration models");
    return;
  }
  try {
    await store.set("orchestrationModels", ladder);
  } catch (error) {
    logger.error(LogCategory.STORE_SYNC, "Failed to save orchestration models: {}", String(error));
  }
}
