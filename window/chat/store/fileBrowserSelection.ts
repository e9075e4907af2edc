import { shallow } from "zustand/shallow";
import { LogCategory, logger } from "../../core";
import { registerSelectionPersistence, useFileBrowserStore } from "../../files";
import type { ChatStoreApi } from "./types";

/**
 * Connects the file browser's selection with the chats. The chat store saves each change for its chat, and the file
 * browser shows the active chat's selection. Without an active chat, the file browser keeps its own selection.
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
