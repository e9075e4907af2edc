/*
 * Activates a tab and, where needed, first moves it into the active pane. The move has to come
 * first, so that the tab is activated in the pane where it will be shown.
 */
import { LogCategory, logger } from "../../core";
import type { TabAccess } from "./access";
import { paneOf } from "./tabKinds";
import type { TabActions } from "./types";

export type SelectActions = Pick<TabActions, "handleSelectTab">;

/** Called when a tab leaves its pane, so that the pane no longer shows it. */
export function releasePaneEntry(tabs: TabAccess, paneId: string, tabId: string): void {
  const { activeTabIdByPane } = tabs.get();
  // The pane may already show another tab, and that choice must stay.
  if (activeTabIdByPane[paneId] !== tabId) return;
  tabs.write({ activeTabIdByPane: { ...activeTabIdByPane, [paneId]: null } });
}

export function createSelectActions(tabs: TabAccess): SelectActions {
  function bringToActivePane(tabId: string, fromOtherPanes: boolean): void {
    const activePane = tabs.panes.activeLeafId();
    const tab = tabs.findTab(tabId);
    const pane = tab ? paneOf(tab) : activePane;
    const isLeaf = tabs.panes.hasLeaf(pane);
    // A tab in another existing pane stays there unless the caller asks for the move. If its pane
    // is gone, it's moved in any case, since it couldn't be seen there.
    if (pane === activePane || (isLeaf && !fromOtherPanes)) return;
    if (isLeaf) releasePaneEntry(tabs, pane, tabId);
    tabs.get().updateTab(tabId, { paneId: activePane });
  }

  return {
    handleSelectTab: (tabId, { moveToActivePane = false } = {}) => {
      bringToActivePane(tabId, moveToActivePane);
      if (tabs.get().activeTabId === tabId) return;
      logger.info(LogCategory.CHAT, `TabStore: Switching to tab ${tabId}`);
      tabs.get().setActiveTabId(tabId);
      setTimeout(() => tabs.get().scrollToTab(tabId));
    },
  };
}
