import { useMemo } from "react";
import {
  getTabsInPane,
  isUngroupedTab,
  shownTabOf,
  type Tab,
  type TabGroup,
  useActiveTabIdByPane,
  useDockedBrowserTabs,
  useTabGroups,
  useTabs,
} from "../../chat";

export interface StripTabs {
  /** all tabs of this pane in the store's order, including docked web pages */
  tabs: Tab[];
  /** the tab that the pane shows */
  activeTabId: string | null;
  /** the groups with tabs in this pane, in the strip's order */
  groups: TabGroup[];
  /** the tabs that the strip shows, in a group or without one; docked web pages aren't shown */
  tabsOfGroup: (groupId: string) => Tab[];
  ungrouped: Tab[];
  /** the icon of the web page docked beside each chat, or null if it has none */
  dockedFavicons: ReadonlyMap<string, string | null>;
}

/** The tabs and groups in the strip of one pane. */
export function useStripTabs(paneId: string): StripTabs {
  const allTabs = useTabs();
  const allGroups = useTabGroups();
  const activeTabIds = useActiveTabIdByPane();
  const docked = useDockedBrowserTabs();
  return useMemo(() => {
    const tabs = getTabsInPane(allTabs, paneId);
    const groups = allGroups
      .filter(({ id }) => tabs.some(({ groupId }) => groupId === id))
      .toSorted((a, b) => a.position - b.position);
    const groupIds = new Set(groups.map(({ id }) => id));
    const dockedIds = new Set(Object.values(docked));
    const drawn = tabs.filter(({ id }) => !dockedIds.has(id));
    const faviconOf = (tabId: string) => allTabs.find(({ id }) => id === tabId)?.favicon ?? null;
    return {
      tabs,
      activeTabId:
        shownTabOf({ tabs: allTabs, activeTabIdByPane: activeTabIds, dockedBrowserTabs: docked }, paneId)
          ?.id ?? null,
      groups,
      tabsOfGroup: (id) => drawn.filter(({ groupId }) => groupId === id),
      ungrouped: drawn.filter((tab) => isUngroupedTab(tab, groupIds)),
      dockedFavicons: new Map(Object.entries(docked).map(([chatId, tabId]) => [chatId, faviconOf(tabId)])),
    };
  }, [allTabs, allGroups, activeTabIds, docked, paneId]);
}
