import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import { hostAPI } from "../hostAPI";
import { promptInputStore } from "../input/promptInputStore";
import { setEphemeralChat } from "../persistence/ephemeralChats";
import { isSameProjectPath } from "../persistence/projectPath";
import { peekChatRegistryStore } from "../registry/chatRegistry";
import { chatStore } from "../store/chatStore";
import { removeChatTabs, tabStoresOfChat } from "./liveTabStores";

/** A chat that was deleted or moved elsewhere leaves the list and loses its tabs here. */
export const followRemovedChats = (): void =>
  void hostAPI().onChatRemoved?.(({ projectPath, chatId, why }) => {
    peekChatRegistryStore(projectPath)?.getState().forgetChat(chatId);
    const stores = tabStoresOfChat(chatId).filter(({ currentPath }) =>
      isSameProjectPath(currentPath, projectPath),
    );
    const title = stores[0]?.tabs.find(({ id }) => id === chatId)?.title ?? "";
    // Another window closed the chat unsent. Where it's open here, it stays, known only to this window.
    if (why === "unsent") {
      if (stores.length === 0) return;
      setEphemeralChat(projectPath, chatId, title);
      // Storing the draft again has the host create the chat again, as long as something is written in it.
      return promptInputStore.getState().storeInput(chatId, projectPath);
    }
    removeChatTabs(chatId, stores);
    chatStore.getState().purgeSession(chatId);
    if (title && why === "deleted")
      useNotificationQueueStore
        .getState()
        .showTransientToast(i18n.t("chat:errors.deletedElsewhere", { title }), "info");
  });
