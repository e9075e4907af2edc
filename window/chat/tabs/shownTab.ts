import { getTabsInPane, pickActiveTabId } from "./tabKinds";
import type { Tab, TabStoreState } from "./types";

/** The tab that a pane shows. */
export function shownTabOf(
  { tabs, activeTabIdByPane }: Pick<TabStoreState, "tabs" | "activeTabIdByPane">,
  paneId: string,
): Tab | undefined {
  const inPane = getTabsInPane(tabs, paneId);
  const id = pickActiveTabId(inPane, activeTabIdByPane[paneId]);
  return inPane.find((tab) => tab.id === id);
}

/** The chat that a tab shows, or whose review it shows. */
export const chatOfTab = (tab: Tab | undefined): string | null =>
  tab?.type === "chat" ? (tab.chatId ?? tab.id) : tab?.type === "review" ? (tab.chatId ?? null) : null;
