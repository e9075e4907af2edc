/*
 * Turns the raw values of stored settings into fields of the global store. Each value arrives as
 * `unknown`, is normalized or checked for its shape, and is then merged with `setState`, so the
 * fields of other settings keep their values. Where a setting has effects beyond the store, they
 * go through `needs`.
 */
import {
  isRecord,
  type ModelLadderEntry,
  normalizeCompanionConfig,
  normalizePreferences,
} from "../../../../contract";
import { i18n } from "../../../i18n";
import { withUnwrittenPreferences } from "../../settings/savePreferences";
import { DEFAULT_ORCHESTRATION_MODELS } from "../../settings/storedModelChoice";
import { readGlobalDictationSettings } from "../../settings/voiceConfig";
import { readStoredKeyValidation } from "../providers/keyValidation";
import { needs } from "../roomsAbove";
import type { GlobalState } from "../state";
import { useGlobalStore } from "../store";

/** Each function copies one stored setting into the window, at the start and whenever it has changed. */

const set = (change: Partial<GlobalState>): void => useGlobalStore.setState(change);

export const applyPreferences = (stored: unknown): void =>
  set(normalizePreferences(withUnwrittenPreferences(stored)));

/** If another window has switched the workspace mode, this window switches too. */
export function followPreferences(stored: unknown): void {
  // Read before `applyPreferences` overwrites it. Otherwise the old and new modes would be equal
  // and the switch would go unnoticed.
  const before = useGlobalStore.getState().workspaceMode;
  const { workspaceMode } = normalizePreferences(withUnwrittenPreferences(stored));
  if (workspaceMode !== before)
    needs.showTransientToast("info", i18n.t(`common:workspace.switched.${workspaceMode}`));
  applyPreferences(stored);
  // Comes after the new preferences are in the store, and needs the old mode as well, which the
  // store no longer holds by then.
  if (workspaceMode !== before) needs.applyWorkspaceModeSwitch(workspaceMode, before);
}

export const applyVoiceConfig = (stored: unknown): void => set(readGlobalDictationSettings(stored));

export function applyCompanionConfig(stored: unknown): void {
  const companionConfig = normalizeCompanionConfig(stored);
  set({ companionConfig });
  needs.setCompanionResponseMode(companionConfig.responseMode);
  if (companionConfig.cornerRetired) needs.retireCompanionCorner();
}

/**
 * An empty list counts as unset. The defaults are copied, so the state doesn't share its array
 * with the module's constant.
 */
export const applyOrchestrationModels = (stored: unknown): void =>
  set({
    orchestrationModels:
      Array.isArray(stored) && stored.length > 0
        ? (stored as ModelLadderEntry[])
        : [...DEFAULT_ORCHESTRATION_MODELS],
  });

export function applyUiState(stored: unknown): void {
  const expanded =
    isRecord(stored) && Array.isArray(stored.expandedProviders) ? stored.expandedProviders : [];
  // Replaces the entire map: `["1", "4"]` becomes `{ "1": true, "4": true }`, and a malformed
  // value collapses every provider.
  set({ expandedProviders: Object.fromEntries(expanded.map((id) => [id, true])) });
}

export function applyKeyValidation(stored: unknown): void {
  const { apiKeyValidationStatus, providers } = useGlobalStore.getState();
  // Ids that the reader leaves out keep their present status, such as a check that is still
  // running.
  set({
    apiKeyValidationStatus: { ...apiKeyValidationStatus, ...readStoredKeyValidation(stored, providers) },
  });
}
