/*
 * Keeps small pieces of interface state that go to different places. The maps for adding models
 * and for local server connections are queued for local storage, the expanded providers are merged
 * into the stored UI state, and the pending file path is only set in memory. The state changes
 * before any write starts, so a failed write doesn't undo what the user sees.
 */
import { LogCategory, logger } from "../../../logger";
import { getStoreApi } from "../../settings/host";
import type { LocalServerConnectionState, StoreAccess } from "../state";
import { queueLocalStorageWrite, SHARED_FLAG_KEYS } from "../sync/sharedFlags";

/** The state of the models page, and a file that waits for a project to be opened. */
export interface SharedFlagActions {
  setExpandedProviders(expanded: Record<string, boolean>): void;
  setIsAddingModel(adding: Record<string, boolean>): void;
  setLocalServerConnectionState(states: Record<string, LocalServerConnectionState>): void;
  updateLocalServerConnectionState(providerId: string, state: LocalServerConnectionState): void;
  setPendingFileAssociationPath(path: string | null): void;
}

export function createSharedFlagActions({ get, set }: StoreAccess): SharedFlagActions {
  const setLocalServerConnectionState = (
    localServerConnectionState: Record<string, LocalServerConnectionState>,
  ): void => {
    set({ localServerConnectionState });
    queueLocalStorageWrite(SHARED_FLAG_KEYS.localServerConnectionState, localServerConnectionState);
  };
  return {
    setLocalServerConnectionState,
    // Goes through the setter above, so a change to one provider queues the whole map.
    updateLocalServerConnectionState: (providerId, state) =>
      setLocalServerConnectionState({ ...get().localServerConnectionState, [providerId]: state }),
    setIsAddingModel: (isAddingModel) => {
      set({ isAddingModel });
      queueLocalStorageWrite(SHARED_FLAG_KEYS.isAddingModel, isAddingModel);
    },
    setExpandedProviders: (expandedProviders) => {
      set({ expandedProviders });
      void saveExpandedProviders(expandedProviders);
    },
    setPendingFileAssociationPath: (pendingFileAssociationPath) => set({ pendingFileAssociationPath }),
  };
}

async function saveExpandedProviders(expanded: Record<string, boolean>): Promise<void> {
  const store = getStoreApi();
  // Without a store the expanded state stays in memory only.
  if (!store) {
    logger.warn(LogCategory.STORE_SYNC, "storeAPI not available, cannot save UI state");
    return;
  }
  // Stored as a list of ids: { a: true, b: false } becomes ["a"], and a collapsed provider is
  // simply absent.
  const expandedProviders = Object.keys(expanded).filter((id) => expanded[id] === true);
  try {
    await store.merge("uiState", { expandedProviders });
  } catch (error) {
    logger.error(LogCategory.STORE_SYNC, "Failed to save UI state: {}", String(error));
  }
}
