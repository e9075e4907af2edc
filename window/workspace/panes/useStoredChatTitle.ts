import { useEffect } from "react";
import { getChatStorage, type Tab, useTabStoreContext } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";

/** A chat may have got its title elsewhere; its tab takes it over when it is shown. */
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
        const shown = store.getState().tabs.find(({ id }) => id === chatId);
        if (title && shown && shown.title !== title) store.getState().updateTab(chatId, { title });
      })
      .catch((error) =>
        logger.error(LogCategory.CHAT, `Error updating chat title: ${getErrorMessage(error)}`),
      );
  }, [store, chatId]);
}
