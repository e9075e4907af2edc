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
  /** of this pane, in the order of the store; docked pages too */
  tabs: Tab[];
  /** the tab that the pane shows */
  activeTabId: string | null;
  /** those that have tabs here, in the order of the strip */
  groups: TabGroup[];
  /** what the strip draws of each group, and behind the groups; a page beside its chat has no face */
  tabsOfGroup: (groupId: string) => Tab[];
  ungrouped: Tab[];
  /** by chat: the icon of the page beside it, or null */
  dockedFavicons: ReadonlyMap<string, string | null>;
}

/** What one pane's strip shows. */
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
