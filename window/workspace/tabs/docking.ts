import type { Tab, TabActions } from "../../chat";

/** The chat beside which a browser tab can be shown: the chat that opened it, if both are in the same pane. */
export function dockTargetOf(
  tab: Tab,
  paneTabs: readonly Tab[],
): { chatTabId: string; chatTitle: string } | undefined {
  const chat = paneTabs.find(({ id, type }) => type === "chat" && id === tab.sourceChatId);
  return tab.type === "browser" && chat ? { chatTabId: chat.id, chatTitle: chat.title } : undefined;
}

export function dockBesideChat(tabs: TabActions, chatTabId: string, browserTabId: string): void {
  tabs.dockBrowserTab(chatTabId, browserTabId);
  tabs.setActiveTabId(chatTabId);
}
