/*
 * Removes tabs, moves them between panes and keeps the tabs in step with the pane layout. A
 * browser page docked beside a chat moves along with it and is passed over when a pane needs
 * another tab to show. Changes to the layout itself go through tabs.panes, while the list and each
 * pane's shown tab go through tabs.write. Closing a pane relies on reconcilePanes to give its tabs
 * a new home.
 */
import { countPaneLeaves, findNeighbourLeaf, listPaneLeafIds } from "../../core";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { needs } from "../needs";
import { chatStore } from "../store/chatStore";
import type { TabAccess } from "./access";
import { withGroup } from "./groupActions";
import { shownTabOf } from "./shownTab";
import { paneOf } from "./tabKinds";
import { withoutEmptyGroups } from "./tabOrder";
import type { Tab, TabActions } from "./types";

export type PaneActions = Pick<
  TabActions,
  "removeTab" | "moveTabToPane" | "moveGroupToPane" | "reconcilePanes" | "closePaneAndRehomeTabs"
>;

export function createPaneActions(tabs: TabAccess): PaneActions {
  // The docking record maps a tab's id to the id of the browser page beside it.
  const dockedTabOf = (tabId: string): Tab | undefined => tabs.findTab(tabs.get().dockedBrowserTabs[tabId]);

  /**
   * The tab that a pane shows after its current one has left, perhaps with others: the nearest to the left that stays,
   * or else the first, but never a page beside its chat.
   */
  function successorOf(current: Tab, leaving: ReadonlySet<string>): string | null {
    const { tabs: all, dockedBrowserTabs } = tabs.get();
    const docked = new Set(Object.values(dockedBrowserTabs));
    const staying = all.filter(
      (tab) => paneOf(tab) === paneOf(current) && !docked.has(tab.id) && !leaving.has(tab.id),
    );
    // The current tab must be the object from the store's list, not a copy, because its position
    // is found by identity. With A, B, C in one pane, C is followed by B, and A by B too, as
    // nothing is to its left. If no tab stays, the answer is null.
    const before = all.slice(0, all.indexOf(current)).findLast((tab) => staying.includes(tab));
    return (before ?? staying[0])?.id ?? null;
  }

  /** Moves the tabs to the end of the pane, which then shows the first of them. If one was active, it stays active. */
  function moveToPane(moved: Tab[], paneId: string): void {
    // The moved tabs may be copies with a new paneId, so they are matched by id. There must be at
    // least one, since the first becomes the pane's shown tab.
    const ids = new Set(moved.map(({ id }) => id));
    const rest = tabs.get().tabs.filter(({ id }) => !ids.has(id));
    // With the remaining tabs in panes p1, p2, p1, p2 and p1 as the target, last is 2 and the
    // moved tabs go in at index 3. A pane without tabs gets them at the end of the list.
    const last = rest.findLastIndex((tab) => paneOf(tab) === paneId);
    const list = rest.toSpliced(last < 0 ? rest.length : last + 1, 0, ...moved);
    const activeTabIdByPane = { ...tabs.get().activeTabIdByPane, [paneId]: moved[0].id };
    // Other panes that showed a moved tab need a successor. It's worked out before the write,
    // while the store still has the tabs in their old panes.
    for (const [otherPane, activeId] of Object.entries(activeTabIdByPane)) {
      const current = tabs.findTab(activeId);
      if (otherPane !== paneId && current && ids.has(current.id))
        activeTabIdByPane[otherPane] = successorOf(current, ids);
    }
    const { activeTabId } = tabs.get();
    tabs.write({
      tabs: list,
      activeTabIdByPane,
      ...(activeTabId && ids.has(activeTabId) && { activeTabId }),
    });
  }

  function closeEmptiedPane(paneId: string): void {
    const isEmpty = tabs.get().getTabsForPane(paneId).length === 0;
    // The last remaining pane stays open even when it's empty.
    if (!isEmpty || countPaneLeaves(tabs.panes.layout().rootPane) < 2) return;
    tabs.panes.closePane(paneId);
    const { [paneId]: _, ...activeTabIdByPane } = tabs.get().activeTabIdByPane;
    tabs.write({ activeTabIdByPane });
  }

  return {
    removeTab: (tabId) => {
      const tab = tabs.findTab(tabId);
      if (tab) {
        const { activeTabId, activeTabIdByPane, tabGroups, dockedBrowserTabs } = tabs.get();
        const paneId = paneOf(tab);
        // Has to be found before the tab leaves the list, because its position decides which
        // neighbour follows.
        const successor = successorOf(tab, new Set([tabId]));
        const list = tabs.get().tabs.filter((other) => other !== tab);
        // One write drops the tab together with what refers to it: a docking that has it on either
        // side, a group left empty, and its places as the active tab.
        tabs.write({
          tabs: list,
          tabGroups: withoutEmptyGroups(tabGroups, list),
          // A browser page whose chat was deleted gets its own tab.
          dockedBrowserTabs: Object.fromEntries(
            Object.entries(dockedBrowserTabs).filter((docking) => !docking.includes(tabId)),
          ),
          activeTabId: activeTabId === tabId ? successor : activeTabId,
          activeTabIdByPane:
            activeTabIdByPane[paneId] === tabId
              ? { ...activeTabIdByPane, [paneId]: successor }
              : activeTabIdByPane,
        });
        // Usually the tab's web view tells the host. After a reload, a background tab has none yet.
        if (tab.type === "browser") hostAPI().ipc?.send("browser:bridge:tab-closed", { tabId });
        // a running task graph continues to write into its chats
        if (tab.type === "chat" && !needs.isDagChildChat(tab.id))
          void attemptStep(() => chatStore.getState().purgeSession(tabId));
      }
      // Runs for an unknown id as well, so a leftover spawn record is still cleared.
      tabs.get().clearSpawnedByForTab(tabId);
      if (tab) closeEmptiedPane(paneOf(tab));
    },

    moveTabToPane: (tabId, paneId) => {
      const tab = tabs.findTab(tabId);
      // A move to the tab's own pane changes nothing, so its group and position are kept.
      if (!tab || paneOf(tab) === paneId) return;
      const docked = dockedTabOf(tabId);
      moveToPane([{ ...withGroup(tab, null), paneId }, ...(docked ? [{ ...docked, paneId }] : [])], paneId);
    },

    moveGroupToPane: (groupId, paneId) => {
      const members = tabs.get().getTabsInGroup(groupId);
      // A docked page that is itself in the group is left out here, or it would be inserted twice.
      const companions = members
        .flatMap(({ id }) => dockedTabOf(id) ?? [])
        .filter((tab) => !members.includes(tab));
      if (members.length > 0)
        moveToPane(
          [...members, ...companions].map((tab) => ({ ...tab, paneId })),
          paneId,
        );
    },

    // Moves tabs whose pane no longer exists to a fallback pane and picks a shown tab for each
    // leaf. Answers whether anything had to change.
    reconcilePanes: ({ fallbackPaneId } = {}) => {
      const { rootPane, activePaneId } = tabs.panes.layout();
      const leafIds = listPaneLeafIds(rootPane);
      const activeLeaf = tabs.panes.activeLeafId();
      // A requested fallback counts only if it's still a leaf, otherwise the active leaf takes the
      // tabs.
      const fallback = fallbackPaneId && leafIds.includes(fallbackPaneId) ? fallbackPaneId : activeLeaf;
      const { tabs: before, activeTabId, activeTabIdByPane, dockedBrowserTabs } = tabs.get();
      const list = before.map((tab) => (leafIds.includes(paneOf(tab)) ? tab : { ...tab, paneId: fallback }));

      const entries = leafIds.map((leafId): [string, string | null] => {
        const inLeaf = list.filter((tab) => paneOf(tab) === leafId).map(({ id }) => id);
        // The tab the leaf remembers comes first, then the active tab, each only if it's in this
        // leaf. If neither is, null is passed on and shownTabOf settles the choice.
        const chosen = [activeTabIdByPane[leafId], activeTabId].find((id) => id && inLeaf.includes(id));
        const choice = { tabs: list, dockedBrowserTabs, activeTabIdByPane: { [leafId]: chosen ?? null } };
        return [leafId, shownTabOf(choice, leafId)?.id ?? null];
      });
      const active = Object.fromEntries(entries);
      // Tabs that kept their pane are still the same objects, so a different object means that the
      // active tab was moved. It's then shown in the fallback pane, even if that pane remembered
      // another tab.
      const activeIndex = list.findIndex(({ id }) => id === activeTabId);
      if (activeTabId && activeIndex >= 0 && list[activeIndex] !== before[activeIndex])
        active[fallback] = activeTabId;

      const state = tabs.get();
      tabs.write({ tabs: list, activeTabIdByPane: active });
      // If the write left the state object the same and the active pane is already a leaf, there
      // was nothing to do.
      if (tabs.get() === state && activeLeaf === activePaneId) return false;
      tabs.panes.setActivePane(activeLeaf);
      return true;
    },

    closePaneAndRehomeTabs: (paneId) => {
      const { rootPane } = tabs.panes.layout();
      // The neighbour must be looked up while the pane is still in the tree.
      const fallbackPaneId = findNeighbourLeaf(rootPane, paneId);
      tabs.panes.closePane(paneId);
      // An unchanged root means that no pane was closed, so the tabs stay where they are.
      if (tabs.panes.layout().rootPane !== rootPane) tabs.get().reconcilePanes({ fallbackPaneId });
    },
  };
}
