/*
 * Builds the first global state synchronously, so the window can render before the host has
 * answered. Settings that came with the page are normalized here, while the presets, the expanded
 * providers and the orchestration models start empty and are filled in by hydration.
 */
import { isRecord, normalizeCompanionConfig, normalizePreferences } from "../../../contract";
import { PREDEFINED_PROVIDERS, readModelListings, withModelListings } from "../../catalogue";
import { initialSettings } from "../settings/host";
import { readGlobalDictationSettings } from "../settings/voiceConfig";
import { attachApiKeys } from "./providers/apiKeys";
import { readStoredKeyValidation } from "./providers/keyValidation";
import type { GlobalState, LocalServerConnectionState } from "./state";
import { readSharedFlag } from "./sync/sharedFlags";
import { withStoredProviders } from "./sync/storedProviders";

/** The state while the window is loading, from the settings that came with the page and from local storage. */
export function createInitialState(): GlobalState {
  const stored = initialSettings();
  // Copied, so that the state has its own object. Anything but a record counts as having no keys.
  const providerApiKeys = isRecord(stored.providerApiKeys) ? { ...stored.providerApiKeys } : {};
  const modelListings = readModelListings(stored.modelListings);
  // Works from the inside out: listings extend the predefined providers, stored providers are
  // added, and then the keys are attached. The result is also needed below to read the validation
  // states.
  const providers = attachApiKeys(
    withStoredProviders(withModelListings(PREDEFINED_PROVIDERS, modelListings)),
    providerApiKeys,
  );
  return {
    ...normalizePreferences(stored.preferences),
    hasBraveSearchApiKey: false,
    ...readGlobalDictationSettings(stored.voiceConfig),
    providers,
    modelListings,
    mediaRejections: {},
    apiKeyValidationStatus: readStoredKeyValidation(stored.apiKeyValidationStatus, providers),
    providerApiKeys,
    keysNotKept: null,
    selectedMergeModelPreset: null,
    defaultMainModelPreset: null,
    expandedProviders: {},
    isAddingModel: readSharedFlag<boolean>("isAddingModel"),
    localServerConnectionState: readSharedFlag<LocalServerConnectionState>("localServerConnectionState"),
    pendingFileAssociationPath: null,
    orchestrationModels: [],
    subagentModelPreset: null,
    companionConfig: normalizeCompanionConfig(stored.companionConfig),
    codeMapSettingsSaved: 0,
  };
}
