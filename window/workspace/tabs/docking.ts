import type { Tab, TabActions } from "../../chat";
import { webviewRegistry } from "../../webViews";

/** The chat that a browser tab can be put beside: the one that opened it, when that lies in the same pane. */
export function dockTargetOf(
  tab: Tab,
  paneTabs: readonly Tab[],
): { chatTabId: string; chatTitle: string } | undefined {
  const chat = paneTabs.find(({ id, type }) => type === "chat" && id === tab.sourceChatId);
  return tab.type === "browser" && chat ? { chatTabId: chat.id, chatTitle: chat.title } : undefined;
}

export function dockBesideChat(tabs: TabActions, chatTabId: string, browserTabId: string): void {
  webviewRegistry.markAsMoving(browserTabId);
  tabs.dockBrowserTab(chatTabId, browserTabId);
  tabs.setActiveTabId(chatTabId);
}
