/**
 * The base of all other folders: the settings, the account, the window's project, panes, paths and the theme.
 *
 * Settings are stored by the host. A window loads them before anything else runs, and `useGlobalStore`
 * (`global/`) is its copy: an action changes the copy at once, then writes to the host. Each write is
 * reported to all windows as "store:changed", and `global/hydration/applyStoreChange.ts` takes over the
 * changed setting. Host and window read stored settings with the same functions in `contract/`, which know
 * the defaults.
 *
 * Colours are CSS variables named `--vantre-<group>-<token>`, from the two palettes in `theme/`.
 */

import "./theme/base.css";
import "./settings/followLanguage";
import "./theme/followTheme";

export * from "../logger";
export * from "./account/accountStore";
export { debounceLatest } from "./debounceLatest";
export { getErrorMessage, getHostErrorMessage } from "./errors/readErrors";
export { getActiveMainPreset, getActiveMergePreset } from "./global/activePresets";
export * from "./global/hooks";

export {
  adoptHelperModelOf,
  adoptMergePreset,
  keepStoredChoice,
  resolveStoredPreset,
} from "./global/hydration/storedPresets";
export { useStoreHydration } from "./global/hydration/useStoreHydration";
export { useStoreSync } from "./global/hydration/useStoreSync";
export { isSameValue } from "./global/isSameValue";
export { logChatDiagnostic } from "./global/logChatDiagnostic";
export { connectCore } from "./global/roomsAbove";
export type { GlobalState, LocalServerConnectionState } from "./global/state";
export { useGlobalStore } from "./global/store";
export { switchWorkspaceMode } from "./global/switchWorkspaceMode";
export { useCrossWindowSync } from "./global/sync/useCrossWindowSync";
export * from "./media/mediaCapabilities";
export { isMediaRefusal } from "./media/mediaRefusal";
export * from "./media/mediaRejections";
export { createNeeds } from "./needs";
export * from "./panes/paneLayoutStore";
export * from "./panes/paneTree";
export * from "./paths/directoryPaths";
export * from "./paths/normalizePath";
export * from "./paths/platform";
export { getProjectStoreState, subscribeToProjectStoreChanges } from "./project/currentProject";
export { keepDescription, readKeptDescription } from "./project/keptDescriptions";
export { openFolderAsProject, settleProject } from "./project/openFolder";
export * from "./project/ProjectProvider";
export {
  isRecentProject,
  type RecentProject,
  rememberRecentProject,
} from "./project/recentProjects";
export { tellProjectGone } from "./project/tellProjectGone";
export * from "./settings/diffConfig";
export { getStoreApi, invokeIpc } from "./settings/host";
export { hostOffers } from "./settings/hostOffers";
export { saveCompanionConfig } from "./settings/saveCompanionConfig";
export { savePreference } from "./settings/savePreferences";
export { CHATS_MODEL, DEFAULT_ORCHESTRATION_MODELS } from "./settings/storedModelChoice";
export { sleep } from "./sleep";
export { appStorage } from "./storage/appStorage";
export { keepOverReload } from "./storage/keepOverReload";
export * from "./storage/projectStorage";
export { writeLocalStorage } from "./storage/writeLocalStorage";
export { darkPalette, type Palette, type PaletteGroup } from "./theme/darkPalette";
export * from "./theme/themeColors";
