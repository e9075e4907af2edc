import { LogCategory, listPaneLeafIds, logger } from "../../core";
import { useFileBrowserStore } from "../../files";
import { attemptStep } from "../attempt";
import { needs } from "../needs";
import { chatStore } from "../store/chatStore";
import type { TabAccess } from "./access";
import { chatOfTab, shownTabOf } from "./shownTab";

/** the chat that becomes active after the current event */
let nextChatId: string | null = null;

/** Switches chats after the current event, so that only the last of several switches is carried out. */
export function publishChatSwitch(tabs: TabAccess, chatId: string): void {
  if (!tabs.isMounted()) {
    logger.debug(LogCategory.CHAT, "TabStore: no chat switch for a project in the background: {}", chatId);
    return;
  }
  if (nextChatId === null) setTimeout(activateNextChat);
  nextChatId = chatId;
}

function activateNextChat(): void {
  const chatId = nextChatId;
  nextChatId = null;
  if (chatId === null) return;
  activate("chat store", () => chatStore.getState().setActiveSession(chatId));
  activate("file diff store", () => needs.loadFileDiffsOfChat(chatId));

  function activate(storeName: string, step: () => void): void {
    try {
      step();
    } catch (error) {
      const message = "TabStore: the {} could not switch to chat {}: {}";
      logger.error(LogCategory.CHAT, message, storeName, chatId, String(error));
    }
  }
}

const isOnScreen = (tabs: TabAccess, chatId: string | null): boolean =>
  listPaneLeafIds(tabs.panes.layout().rootPane).some(
    (paneId) => chatId !== null && chatOfTab(shownTabOf(tabs.get(), paneId)) === chatId,
  );

/**
 * Makes the active tab's chat the active one. A review tab counts as its chat. For any other tab, the last chat stays
 * active if a pane shows it; otherwise, no chat is active.
 */
export function followActiveTab(tabs: TabAccess, tabId: string | null): void {
  const chatId = chatOfTab(tabs.findTab(tabId));
  if (chatId) tabs.get()._publishChatSwitchEvent(chatId);
  else if (tabs.isMounted() && !isOnScreen(tabs, nextChatId ?? chatStore.getState().getActiveSessionId())) {
    nextChatId = null;
    chatStore.getState().leaveActiveSession();
    void attemptStep(() => useFileBrowserStore.getState().resetFileBrowserSelection());
  }
}
