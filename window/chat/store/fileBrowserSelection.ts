import { shallow } from "zustand/shallow";
import { LogCategory, logger } from "../../core";
import { registerSelectionPersistence, useFileBrowserStore } from "../../files";
import type { ChatStoreApi } from "./types";

/**
 * The file browser hands each change of a chat's selection to the chat store, and shows what the active
 * chat then has. A browser without an owner keeps a selection of its own.
 */
export function joinFileBrowser(chatStore: ChatStoreApi): void {
  registerSelectionPersistence(({ owner, paths }) => {
    chatStore
      .getState()
      .setSelectedPathsForChat(owner.projectPath, owner.sessionId, paths)
      .catch((error) =>
        logger.error(LogCategory.CHAT_STORE, "File selection command failed {}", String(error)),
      );
  });
  chatStore.subscribe(
    ({ _activeSessionId, currentPath, chatState }) =>
      [_activeSessionId, currentPath, chatState.selectedPaths] as const,
    ([sessionId, projectPath, selectedPaths]) => {
      const { selectionOwner, setSelectedPaths, resetFileBrowserSelection } = useFileBrowserStore.getState();
      if (!selectionOwner) return;
      if (!sessionId || !projectPath) resetFileBrowserSelection();
      else if (selectionOwner.projectPath === projectPath && selectionOwner.sessionId === sessionId)
        setSelectedPaths(selectedPaths, projectPath, sessionId);
    },
    { equalityFn: shallow },
  );
}
