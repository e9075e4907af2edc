/*
 * Routes a changed setting to the function that takes it over, chosen by its store key. Most
 * appliers get the new value and put it into the global store. For keys in the vault and for the
 * helper model, the change is only a signal, and the current data is read again from the host.
 * Errors of an applier reach the caller through the returned promise, except where the applier
 * logs them itself.
 */
import { readModelListings } from "../../../catalogue";
import { LogCategory, logger } from "../../../logger";
import { getProjectStoreState } from "../../project/currentProject";
import { followDescriptions } from "../../project/keptDescriptions";
import { getStoreApi } from "../../settings/host";
import { WEB_SEARCH_SERVICE } from "../actions/webSearchKeyActions";
import { useGlobalStore } from "../store";
import { takeStoredProviders } from "../sync/storedProviders";
import {
  applyCompanionConfig,
  applyKeyValidation,
  applyOrchestrationModels,
  applyUiState,
  applyVoiceConfig,
  followPreferences,
} from "./applySettings";
import { applyMainPreset, applySubagentPreset } from "./hydrateSettingsStore";
import { adoptHelperModelOf } from "./storedPresets";

/**
 * The names must match the store's keys exactly. An applier may ignore the value it is given, as
 * the two key refreshers do.
 */
const appliers: Record<string, (value: unknown) => void | Promise<void>> = {
  preferences: followPreferences,
  companionConfig: applyCompanionConfig,
  voiceConfig: applyVoiceConfig,
  orchestrationModels: applyOrchestrationModels,
  uiState: applyUiState,
  projectDescriptions: followDescriptions,
  serviceApiKeys: refreshWebSearchKey,
  providerApiKeys: refreshProviderApiKeys,
  apiKeyValidationStatus: applyKeyValidation,
  modelListings: (value) => useGlobalStore.getState().applyModelListings(readModelListings(value)),
  customProviders: (value) => {
    // Read at the time of each change, since the stored list is combined with the providers that
    // the window has now.
    const { providers, applyProvidersFromSync } = useGlobalStore.getState();
    applyProvidersFromSync(takeStoredProviders(value, providers));
  },
  // Null clears the choice. It needs its own branch, because `applyMainPreset` leaves the state
  // alone when nothing can be resolved.
  selectedModelPreset: (value) => {
    if (value === null) useGlobalStore.setState({ defaultMainModelPreset: null });
    else applyMainPreset(value);
  },
  selectedSubagentModelPreset: (value) => {
    if (value === null) useGlobalStore.setState({ subagentModelPreset: null });
    else applySubagentPreset(value);
  },
  selectedMergeModelPreset: followMergePreset,
};

/** Takes over a setting that another window or the host has changed. */
export async function applyStoreChange({ key, value }: { key: string; value: unknown }): Promise<void> {
  logger.info(LogCategory.STORE_SYNC, "Received store change via IPC: {}", key);
  // A plain lookup would also find inherited members, so a key such as "constructor" would yield a
  // function.
  const apply = Object.hasOwn(appliers, key) ? appliers[key] : undefined;
  if (apply) await apply(value);
  else logger.info(LogCategory.STORE_SYNC, "Unhandled store change key: {}", key);
}

/** The vault's events don't contain the keys, so this reads them. */
export async function refreshProviderApiKeys(): Promise<void> {
  // Without a host store this is undefined and the present keys stay. An empty object is still
  // passed on, so removed keys can disappear.
  const keys = await getStoreApi()?.getAllApiKeys();
  if (keys) useGlobalStore.getState().takeVaultKeys(keys);
}

async function refreshWebSearchKey(): Promise<void> {
  try {
    const hasBraveSearchApiKey = await getStoreApi()?.hasServiceApiKey(WEB_SEARCH_SERVICE);
    // False is a real answer, while undefined means there was no store to ask.
    if (hasBraveSearchApiKey !== undefined) useGlobalStore.setState({ hasBraveSearchApiKey });
  } catch (error) {
    logger.warn(LogCategory.STORE_SYNC, "Failed to check Brave Search API key status: {}", String(error));
  }
}

/** Takes over a new default for the helper model, unless the open project has its own. */
function followMergePreset(): Promise<void> {
  // Called again after the project's choice has been read. If another project is open by then, the
  // result is dropped.
  const openProject = () => getProjectStoreState()?.currentProjectPath ?? null;
  const projectPath = openProject();
  return adoptHelperModelOf(projectPath, () => openProject() === projectPath);
}
