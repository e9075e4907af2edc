/*
 * Changes the tab groups of a tab store and the order of its tabs. A tab belongs to a group only
 * through its own groupId, so membership is changed by rewriting the tab list, and writeTabs
 * checks the groups against that new list in the same write. The actions read the state through
 * tabs.get() and write copies. Closing a group first records it as one entry in closedTabStack,
 * then closes its tabs one by one through the store's handleCloseTab.
 */
import type { TabAccess } from "./access";
import { isUnsentChat } from "./closeActions";
import { closedCopy, pushClosedTabEntry } from "./closedTabs";
import { paneOf, timedId } from "./tabKinds";
import { orderTabIdsByGroups, withoutEmptyGroups } from "./tabOrder";
import type { Tab, TabActions, TabGroup } from "./types";

export type GroupActions = Pick<
  TabActions,
  | "createGroup"
  | "deleteGroup"
  | "renameGroup"
  | "setGroupColor"
  | "toggleGroupCollapsed"
  | "addTabToGroup"
  | "removeTabFromGroup"
  | "_maybeAutoCollapseGroup"
  | "moveTab"
  | "moveGroup"
  | "getTabsInGroup"
  | "getUngroupedTabs"
  | "closeAllTabsInGroup"
>;

export const TAB_GROUP_COLORS = [
  "#FF6B6B",
  "#FFA94D",
  "#FFD43B",
  "#69DB7C",
  "#38D9A9",
  "#4DABF7",
  "#9775FA",
  "#F783AC",
] as const;

/**
 * Removes the key instead of setting it to undefined. Null, undefined and an empty id all ungroup
 * the tab.
 */
export const withGroup = (tab: Tab, groupId: string | null | undefined): Tab => {
  const { groupId: _, ...ungrouped } = tab;
  return groupId ? { ...ungrouped, groupId } : ungrouped;
};

export function createGroupActions(tabs: TabAccess): GroupActions {
  function changeGroup(groupId: string, change: (group: TabGroup) => Partial<TabGroup>): void {
    tabs.write({
      tabGroups: tabs
        .get()
        .tabGroups.map((group) => (group.id === groupId ? { ...group, ...change(group) } : group)),
    });
  }

  function writeTabs(list: Tab[], groups = tabs.get().tabGroups): void {
    tabs.write({ tabs: list, tabGroups: withoutEmptyGroups(groups, list) });
  }

  const unusedColor = (): string => {
    const used = new Set(tabs.get().tabGroups.map(({ color }) => color));
    // With all eight colors in use, the first one is used again.
    return TAB_GROUP_COLORS.find((color) => !used.has(color)) ?? TAB_GROUP_COLORS[0];
  };

  return {
    createGroup: (name, color, tabIds = [], { autoCollapseOnGrowth } = {}) => {
      const { tabGroups } = tabs.get();
      // The new group goes last: positions 0 and 3 give 4, and the -1 gives the first group 0.
      const group: TabGroup = {
        id: timedId("group"),
        name,
        color: color || unusedColor(),
        isCollapsed: false,
        position: Math.max(-1, ...tabGroups.map(({ position }) => position)) + 1,
        createdAt: Date.now(),
        ...(autoCollapseOnGrowth && { autoCollapseOnGrowth }),
      };
      const groups = [...tabGroups, group];
      if (tabIds.length > 0)
        writeTabs(
          tabs.get().tabs.map((tab) => (tabIds.includes(tab.id) ? withGroup(tab, group.id) : tab)),
          groups,
        );
      else {
        // Bypasses writeTabs, which would drop the new group since no tab is in it yet.
        tabs.write({ tabGroups: groups });
      }
      return group.id;
    },

    deleteGroup: (groupId) => {
      // One write for both, so no tab refers to a removed group in between.
      tabs.write({
        tabs: tabs.get().tabs.map((tab) => (tab.groupId === groupId ? withGroup(tab, null) : tab)),
        tabGroups: tabs.get().tabGroups.filter(({ id }) => id !== groupId),
      });
    },
    renameGroup: (groupId, name) => changeGroup(groupId, () => ({ name })),
    setGroupColor: (groupId, color) => changeGroup(groupId, () => ({ color })),
    // Since userTouchedCollapse stays set, the group is no longer collapsed automatically.
    toggleGroupCollapsed: (groupId) =>
      changeGroup(groupId, ({ isCollapsed }) => ({ isCollapsed: !isCollapsed, userTouchedCollapse: true })),

    addTabToGroup: (tabId, groupId) => {
      writeTabs(tabs.get().tabs.map((tab) => (tab.id === tabId ? withGroup(tab, groupId) : tab)));
      tabs.get()._maybeAutoCollapseGroup(groupId);
    },
    removeTabFromGroup: (tabId) => {
      if (!tabs.findTab(tabId)?.groupId) return;
      writeTabs(tabs.get().tabs.map((tab) => (tab.id === tabId ? withGroup(tab, null) : tab)));
    },
    _maybeAutoCollapseGroup: (groupId) => {
      const group = tabs.get().tabGroups.find(({ id }) => id === groupId);
      if (!group?.autoCollapseOnGrowth || group.userTouchedCollapse || group.isCollapsed) return;
      // Counted after the tab was added. Only growth to exactly two collapses the group; a third
      // tab doesn't.
      if (tabs.get().getTabsInGroup(groupId).length === 2)
        changeGroup(groupId, () => ({ isCollapsed: true }));
    },

    moveTab: (tabId, index, groupId) => {
      const tab = tabs.findTab(tabId);
      if (!tab) return;
      const all = tabs.get().tabs;
      const inPane = tabs.get().getTabsForPane(paneOf(tab));
      const order = orderTabIdsByGroups(inPane, withoutEmptyGroups(tabs.get().tabGroups, inPane));
      const from = order.indexOf(tabId);
      const clamped = Math.min(Math.max(index, 0), order.length);
      // The index counts the tab at its old place, so a move to the right loses one: in a, b, c,
      // moving a to index 2 gives 1 here and the order b, a, c.
      const to = clamped > from ? clamped - 1 : clamped;
      // Undefined keeps the tab's group, while null takes the tab out of it.
      const newGroup = groupId === undefined ? tab.groupId : groupId;
      if (to === from && (newGroup ?? undefined) === tab.groupId) return;

      const newOrder = order.filter((id) => id !== tabId).toSpliced(to, 0, tabId);
      const moved = newOrder.map((id) =>
        id === tabId ? withGroup(tab, newGroup) : (tabs.findTab(id) as Tab),
      );
      // Compares by identity, so getTabsForPane must return the store's own tab objects.
      const others = all.filter((other) => !inPane.includes(other));
      // The pane's tabs go back as one block, starting where its first tab was.
      writeTabs(others.toSpliced(all.indexOf(inPane[0]), 0, ...moved));
    },

    moveGroup: (groupId, index) => {
      const { tabGroups } = tabs.get();
      const from = tabGroups.findIndex(({ id }) => id === groupId);
      if (from < 0) return;
      const moved = tabGroups
        .toSpliced(from, 1)
        .toSpliced(index > from ? index - 1 : index, 0, tabGroups[from]);
      // Renumbers from 0, so that position matches the order of the array.
      tabs.write({ tabGroups: moved.map((group, position) => ({ ...group, position })) });
    },

    getTabsInGroup: (groupId) => tabs.get().tabs.filter((tab) => tab.groupId === groupId),
    getUngroupedTabs: () => tabs.get().tabs.filter((tab) => !tab.groupId),

    closeAllTabsInGroup: async (groupId) => {
      const members = tabs.get().getTabsInGroup(groupId);
      const { tabGroups, currentPath, closedTabStack, handleCloseTab } = tabs.get();
      const group = tabGroups.find(({ id }) => id === groupId);
      if (group && currentPath && members.length > 0) {
        // When the layout is saved, buildSavedTabState leaves these chats out of the entry.
        const ephemeralTabIds = members.flatMap((tab) => (isUnsentChat(tab, currentPath) ? tab.id : []));
        const entry = {
          kind: "group" as const,
          group: { ...group },
          tabs: members.map(closedCopy),
          ...(ephemeralTabIds.length > 0 && { ephemeralTabIds }),
        };
        // An older entry for this group or for one of its tabs is replaced.
        tabs.write({
          closedTabStack: pushClosedTabEntry(closedTabStack, entry, (older) =>
            older.kind === "group"
              ? older.group.id === groupId
              : members.some(({ id }) => id === older.tab.id),
          ),
        });
      }
      for (const { id } of members) await handleCloseTab(id, { skipStackCapture: true, forgetsUnsent: true });
      // Reads the groups again, since they may have changed during the awaited closes.
      tabs.write({ tabGroups: tabs.get().tabGroups.filter(({ id }) => id !== groupId) });
    },
  };
}
