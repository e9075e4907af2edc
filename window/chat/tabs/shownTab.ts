import { getTabsInPane } from "./tabKinds";
import type { Tab, TabStoreState } from "./types";

/** The tab that a pane shows: the selected one, or else the first. For a page beside a chat, it's the chat. */
export function shownTabOf(
  {
    tabs,
    activeTabIdByPane,
    dockedBrowserTabs,
  }: Pick<TabStoreState, "tabs" | "activeTabIdByPane" | "dockedBrowserTabs">,
  paneId: string,
): Tab | undefined {
  const inPane = getTabsInPane(tabs, paneId);
  const chosen = inPane.find(({ id }) => id === activeTabIdByPane[paneId]) ?? inPane[0];
  return inPane.find(({ id }) => chosen.id === dockedBrowserTabs[id]) ?? chosen;
}

/** The id of the chat that a tab shows or reviews. */
export const chatOfTab = (tab: Tab | undefined): string | null =>
  tab?.type === "chat" ? (tab.chatId ?? tab.id) : tab?.type === "review" ? (tab.chatId ?? null) : null;
