/*
 * Holds the simple actions of a tab store: switching the project, changing the tab list, choosing
 * the active tab, tracking unsaved files and scrolling a tab into view. They read the current
 * state through the given access object and change tabs through its write function, which also
 * keeps the active tab in line with the active pane. Unsaved files take a separate path, through
 * the setter passed in.
 */
import { ROOT_PANE_ID } from "../../../contract";
import { withSlashes } from "../../core";
import { attemptStep } from "../attempt";
import { needs } from "../needs";
import { chatStore } from "../store/chatStore";
import type { TabAccess } from "./access";
import { paneOf, singletonTitle } from "./tabKinds";
import type { SingletonTabType, TabActions, TabStoreFields } from "./types";

export type BasicActions = Pick<
  TabActions,
  | "setCurrentPath"
  | "setTabs"
  | "setActiveTabId"
  | "addTab"
  | "updateTab"
  | "isTabActive"
  | "getActiveTabIdForPane"
  | "setActiveTabIdForPane"
  | "getTabsForPane"
  | "openSingletonTab"
  | "setUnsavedFiles"
  | "addUnsavedFile"
  | "removeUnsavedFile"
  | "setIsWaitingForInitialChat"
  | "scrollToTab"
>;

/**
 * The state of a project before its tabs are restored. The root pane is listed with no tab, and
 * the closed tabs are emptied too, so none can be reopened in another project.
 */
export const NO_TABS = {
  tabs: [],
  tabGroups: [],
  activeTabId: null,
  activeTabIdByPane: { [ROOT_PANE_ID]: null },
  spawnedByTabId: {},
  dockedBrowserTabs: {},
  closedTabStack: [],
} satisfies Partial<TabStoreFields>;

export function createBasicActions(
  tabs: TabAccess,
  setUnsaved: (paths: ReadonlySet<string>) => void,
): BasicActions {
  function createSingleton(type: SingletonTabType): string {
    const title = singletonTitle(type);
    const now = Date.now();
    const id = `${type}-${now}`;
    const paneId = tabs.panes.activeLeafId();
    // addTab doesn't select the new tab; openSingletonTab does that afterwards for new and
    // existing tabs alike.
    tabs.get().addTab({ id, title, type, createdAt: now, updatedAt: now, isActive: true, paneId });
    return id;
  }

  return {
    // Leaving for no project empties the tab list but restores nothing. For another project, the
    // old state is replaced and marked as not restored first, and then the restore starts; it
    // isn't awaited, so callers return before the tabs are there.
    setCurrentPath: (path) => {
      if (path === tabs.get().currentPath) return;
      // one project's tabs must not be saved in another project's layout
      if (path === null) tabs.write({ currentPath: null, tabs: [], activeTabId: null });
      else tabs.write({ ...NO_TABS, currentPath: path, tabsRestored: false });
      void attemptStep(() => chatStore.getState().setCurrentPath(path ?? ""));
      void attemptStep(() => needs.setFileDiffProject(path ?? ""));
      if (path !== null) void attemptStep(() => tabs.get()._restoreTabs());
    },

    setTabs: (list) => tabs.write({ tabs: list }),
    setActiveTabId: (tabId) => {
      if (tabId === tabs.get().activeTabId) return;
      if (tabId !== null) needs.clearTabStatus(tabId);
      // With null, write falls back on the tab that the active pane shows, so the active tab may
      // end up not being null.
      tabs.write({ activeTabId: tabId });
    },
    addTab: (tab) => {
      // A tab whose id is already present is left as it is; the new data is dropped, not merged.
      if (tabs.findTab(tab.id)) return;
      tabs.write({ tabs: [...tabs.get().tabs, { ...tab, isActive: true }] });
    },
    updateTab: (tabId, patch) => {
      tabs.write({ tabs: tabs.get().tabs.map((tab) => (tab.id === tabId ? { ...tab, ...patch } : tab)) });
    },
    isTabActive: (tabId) => tabs.findTab(tabId)?.isActive === true,

    getActiveTabIdForPane: (paneId) => tabs.get().activeTabIdByPane[paneId] ?? null,
    setActiveTabIdForPane: (paneId, tabId) => {
      const { activeTabIdByPane, getActiveTabIdForPane } = tabs.get();
      // A pane without an entry counts as null, so setting null there changes nothing.
      if (getActiveTabIdForPane(paneId) !== tabId)
        tabs.write({ activeTabId: tabId, activeTabIdByPane: { ...activeTabIdByPane, [paneId]: tabId } });
    },
    getTabsForPane: (paneId) => tabs.get().tabs.filter((tab) => paneOf(tab) === paneId),

    openSingletonTab: (type) => {
      // The first tab of the type is reused, so a second request selects it instead of adding
      // another.
      const tabId = tabs.get().tabs.find((tab) => tab.type === type)?.id ?? createSingleton(type);
      tabs.get().handleSelectTab(tabId);
      return tabId;
    },

    setUnsavedFiles: setUnsaved,
    // Builds a new set rather than changing the stored one. Paths go through withSlashes here and
    // on removal, so that both spellings of a path match the same entry.
    addUnsavedFile: (path) => setUnsaved(new Set([...tabs.get().unsavedFiles, withSlashes(path)])),
    removeUnsavedFile: (path) =>
      setUnsaved(new Set([...tabs.get().unsavedFiles].filter((file) => file !== withSlashes(path)))),
    setIsWaitingForInitialChat: (isWaitingForInitialChat) => tabs.write({ isWaitingForInitialChat }),

    scrollToTab: (tabId) => {
      const tab = document.querySelector(`.chat-header-tab[data-tab-id="${CSS.escape(tabId)}"]`);
      const strip = tab?.closest(".chat-header-tabs");
      if (!strip || !tab) return;
      const [frame, box] = [strip.getBoundingClientRect(), tab.getBoundingClientRect()];
      // The name of its group stands before the group's first tab, and comes into view with it.
      const group = tab.closest("[data-group-id]");
      const first = group?.querySelector(".chat-header-tab") === tab ? group.getBoundingClientRect() : box;
      const { overflowX, paddingRight } = getComputedStyle(strip);
      // Tabs fade out in the padding at a row's end, so a tab there doesn't count as visible.
      const right = frame.right - (Number.parseFloat(paddingRight) || 0);
      // A strip that hides its horizontal overflow is treated as a vertical rail, so tops and
      // bottoms are measured instead of left and right sides.
      const isRail = overflowX === "hidden";
      const [from, to, start, end] = isRail
        ? [first.top, box.bottom, frame.top, frame.bottom]
        : [first.left, box.right, frame.left, right];
      // For a strip from 0 to 300, a tab from 350 to 450 scrolls by 150 and one from -40 to 60 by
      // -40. If group name and tab together are longer than the strip, say from -50 to 350, near
      // becomes 50 and the distance 50, so the tab's end is shown and the start of the name is cut
      // off.
      const near = Math.max(from, to - (end - start));
      const distance = near < start ? near - start : Math.max(0, to - end);
      if (distance !== 0) strip.scrollBy({ [isRail ? "top" : "left"]: distance, behavior: "smooth" });
    },
  };
}
