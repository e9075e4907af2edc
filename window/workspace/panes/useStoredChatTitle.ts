/*
 * Compares the title of a shown chat tab with the stored one and updates the tab if they differ.
 * Subagent tabs and windows without a current path are skipped, and a failed read is only logged.
 */
import { useEffect } from "react";
import { getChatStorage, type Tab, useTabStoreContext } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";

/** Updates the tab's title when it's shown, since the chat may have been renamed elsewhere. */
export function useStoredChatTitle(tab: Tab | undefined): void {
  const store = useTabStoreContext();
  const chatId = tab?.type === "chat" && !tab.isSubagent ? tab.id : null;
  useEffect(() => {
    const { currentPath } = store.getState();
    if (!chatId || !currentPath) return;
    getChatStorage(currentPath)
      .getActiveChats()
      .then((chats) => {
        const title = chats.find(({ id }) => id === chatId)?.title;
        // Looked up after the wait, since the tab may have been closed or renamed while the chats
        // were read.
        const shown = store.getState().tabs.find(({ id }) => id === chatId);
        if (title && shown && shown.title !== title) store.getState().updateTab(chatId, { title });
      })
      .catch((error) =>
        logger.error(LogCategory.CHAT, `Error updating chat title: ${getErrorMessage(error)}`),
      );
  }, [store, chatId]);
}
