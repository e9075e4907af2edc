import type { TabAccess } from "./access";
import type { TabActions } from "./types";

export type LinkActions = Pick<
  TabActions,
  "setSpawnedByTabId" | "clearSpawnedByForTab" | "dockBrowserTab" | "undockBrowserTab"
>;

/** Stores which tab opened which, and which browser tab is shown beside which chat. */
export function createLinkActions(tabs: TabAccess): LinkActions {
  return {
    setSpawnedByTabId: (childId, spawnerId) => {
      if (childId !== spawnerId)
        tabs.write({ spawnedByTabId: { ...tabs.get().spawnedByTabId, [childId]: spawnerId } });
    },
    /** if the tab's own opener is still open, it becomes the opener of the tabs that this one opened */
    clearSpawnedByForTab: (tabId) => {
      const { [tabId]: spawnerId, ...links } = tabs.get().spawnedByTabId;
      const heir = tabs.findTab(spawnerId)?.id;
      const relinked = Object.entries(links).flatMap(([childId, by]) => {
        if (by !== tabId) return [[childId, by]];
        return heir && heir !== childId ? [[childId, heir]] : [];
      });
      tabs.write({ spawnedByTabId: Object.fromEntries(relinked) });
    },
    dockBrowserTab: (chatTabId, browserTabId) =>
      tabs.write({ dockedBrowserTabs: { ...tabs.get().dockedBrowserTabs, [chatTabId]: browserTabId } }),
    undockBrowserTab: (chatTabId) => {
      const { [chatTabId]: _, ...dockedBrowserTabs } = tabs.get().dockedBrowserTabs;
      tabs.write({ dockedBrowserTabs });
    },
  };
}
