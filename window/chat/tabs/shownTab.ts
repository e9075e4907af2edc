import { getTabsInPane } from "./tabKinds";
import type { Tab, TabStoreState } from "./types";

/** The tab that a pane shows: the chosen one, else the first that has a face in its strip. */
export function shownTabOf(
  {
    tabs,
    activeTabIdByPane,
    dockedBrowserTabs,
  }: Pick<TabStoreState, "tabs" | "activeTabIdByPane" | "dockedBrowserTabs">,
  paneId: string,
): Tab | undefined {
  const inPane = getTabsInPane(tabs, paneId);
  const docked = Object.values(dockedBrowserTabs);
  return (
    inPane.find(({ id }) => id === activeTabIdByPane[paneId]) ??
    inPane.find(({ id }) => !docked.includes(id)) ??
    inPane[0]
  );
}

/** The chat that a tab shows, or whose review it shows. */
export const chatOfTab = (tab: Tab | undefined): string | null =>
  tab?.type === "chat" ? (tab.chatId ?? tab.id) : tab?.type === "review" ? (tab.chatId ?? null) : null;
