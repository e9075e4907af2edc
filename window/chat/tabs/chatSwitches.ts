import { LogCategory, logger } from "../../core";
import { useFileBrowserStore } from "../../files";
import { attemptStep } from "../attempt";
import { promptInputStore } from "../input/promptInputStore";
import { needs } from "../needs";
import { chatStore } from "../store/chatStore";
import type { TabAccess } from "./access";

/** the chat that becomes active once the event that switched to it is over */
let nextChatId: string | null = null;

/** Of several switches in one event only the last one counts. */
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
  activate("prompt input store", () => promptInputStore.getState().setActiveSession(chatId));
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

/** A chat's tab, or that of its review, makes the chat active; any other leaves the composer idle. */
export function followActiveTab(tabs: TabAccess, tabId: string | null): void {
  const tab = tabs.findTab(tabId);
  const chatId = tab?.type === "chat" ? tab.id : tab?.type === "review" ? tab.chatId : undefined;
  if (chatId) tabs.get()._publishChatSwitchEvent(chatId);
  else if (tabs.isMounted()) {
    nextChatId = null;
    void attemptStep(() => promptInputStore.getState().resetToIdle());
    void attemptStep(() => useFileBrowserStore.getState().resetFileBrowserSelection());
  }
}
