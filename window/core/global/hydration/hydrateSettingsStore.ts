/*
 * Fills the global store from the host's store when the window starts and again after a migration.
 * Most settings come from one `getAll` call, while some are fetched separately so that their
 * failure can be handled on its own. Presets are resolved against the providers already in the
 * state, and the vault's keys come last. The two preset functions also serve later changes.
 */
import { isModelRefLike } from "../../../catalogue";
import { LogCategory, logger } from "../../../logger";
import { getStoreApi } from "../../settings/host";
import { WEB_SEARCH_SERVICE } from "../actions/webSearchKeyActions";
import { isSameValue } from "../isSameValue";
import { useGlobalStore } from "../store";
import {
  applyCompanionConfig,
  applyKeyValidation,
  applyOrchestrationModels,
  applyPreferences,
  applyUiState,
  applyVoiceConfig,
} from "./applySettings";
import { adoptMergePreset, keepStoredChoice, resolveStoredPreset } from "./storedPresets";

/**
 * Loads the settings from the host's store. A setting that can't be read keeps its value. Returns whether the
 * loading succeeded.
 */
export async function hydrateSettingsStore(): Promise<boolean> {
  const store = getStoreApi();
  if (!store) {
    logger.info(LogCategory.STORE_SYNC, "storeAPI not available, skipping hydration");
    return false;
  }
  // A function rather than a snapshot, because the providers may change during the awaits below.
  const providers = () => useGlobalStore.getState().providers;
  try {
    const stored = await store.getAll();
    if (stored.preferences) applyPreferences(stored.preferences);
    applyVoiceConfig(stored.voiceConfig);
    applyCompanionConfig(
      await store.get("companionConfig").catch((error) => {
        logger.warn(LogCategory.STORE_SYNC, "Failed to load companionConfig: {}", String(error));
      }),
    );
    applyOrchestrationModels(stored.orchestrationModels);
    // The host refuses this if it can't read its keys.
    const hasBraveSearchApiKey = await store.hasServiceApiKey(WEB_SEARCH_SERVICE).catch(() => false);
    useGlobalStore.setState({ hasBraveSearchApiKey });
    applyMainPreset(stored.selectedModelPreset);
    if (stored.uiState) applyUiState(stored.uiState);
    if (stored.apiKeyValidationStatus) applyKeyValidation(stored.apiKeyValidationStatus);
    if (isModelRefLike(stored.selectedMergeModelPreset))
      adoptMergePreset(keepStoredChoice(stored.selectedMergeModelPreset, providers()));
    // Has its own `try`, so that a failure here doesn't prevent the keys from being loaded.
    try {
      applySubagentPreset(await store.get("selectedSubagentModelPreset"));
    } catch (error) {
      logger.warn(LogCategory.STORE_SYNC, "Failed to hydrate subagentModelPreset: {}", String(error));
    }
    // Must stay behind the settings. If the vault can't be read, the outer `catch` returns false,
    // but everything applied so far remains.
    const keys = await store.getAllApiKeys();
    // An empty answer doesn't replace the keys that the window already has.
    if (Object.keys(keys).length > 0) useGlobalStore.getState().takeVaultKeys(keys);
    logger.info(LogCategory.STORE_SYNC, "Settings read from the host's store");
    return true;
  } catch (error) {
    logger.error(
      LogCategory.STORE_SYNC,
      "Failed to read the settings from the host's store: {}",
      String(error),
    );
    return false;
  }
}

/**
 * A choice that can't be resolved leaves the present preset in place, so callers must handle
 * clearing themselves.
 */
export function applyMainPreset(stored: unknown): void {
  const defaultMainModelPreset = resolveStoredPreset(stored, useGlobalStore.getState().providers);
  if (defaultMainModelPreset) useGlobalStore.setState({ defaultMainModelPreset });
}

export function applySubagentPreset(stored: unknown): void {
  const { providers, subagentModelPreset: present } = useGlobalStore.getState();
  const subagentModelPreset = resolveStoredPreset(stored, providers);
  // Setting an equal preset would only give subscribers a new object with the same content.
  if (subagentModelPreset && !isSameValue(subagentModelPreset, present))
    useGlobalStore.setState({ subagentModelPreset });
}
