import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { hostAPI } from "../hostAPI";
import { promptInputStore } from "../input/promptInputStore";
import { setEphemeralChat } from "../persistence/ephemeralChats";
import { isSameProjectPath } from "../persistence/projectPath";
import { peekChatRegistryStore } from "../registry/chatRegistry";
import { chatStore } from "../store/chatStore";
import { removeChatTabs, tabStoresOfChat } from "./liveTabStores";

/** Removes chats from the list and closes their tabs, after they were deleted or moved elsewhere. */
export const followRemovedChats = (): void =>
  void hostAPI().onChatRemoved?.(({ projectPath, chatId, why }) => {
    peekChatRegistryStore(projectPath)?.getState().forgetChat(chatId);
    const stores = tabStoresOfChat(chatId).filter(({ currentPath }) =>
      isSameProjectPath(currentPath, projectPath),
    );
    const title = stores[0]?.tabs.find(({ id }) => id === chatId)?.title ?? "";
    // Another window closed the chat before anything was sent in it, so the host removed it. If it's open
    // here, it stays, but exists only in this window.
    if (why === "unsent") {
      if (stores.length === 0) return;
      setEphemeralChat(projectPath, chatId, title);
      // If the chat has a draft, storing it again makes the host create the chat again.
      return promptInputStore.getState().storeInput(chatId, projectPath);
    }
    removeChatTabs(chatId, stores);
    chatStore.getState().purgeSession(chatId);
    if (title && why === "deleted")
      useNotificationQueueStore
        .getState()
        .showTransientToast(i18n.t("chat:errors.deletedElsewhere", { title }), "info");
  });
