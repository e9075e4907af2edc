import { LogCategory, listPaneLeafIds, logger } from "../../core";
import type { TabAccess } from "./access";
import { paneOf } from "./tabKinds";
import type { TabActions } from "./types";

export type SelectActions = Pick<TabActions, "handleSelectTab">;

/** Takes the tab out of the focus of the pane that it leaves. */
export function releasePaneEntry(tabs: TabAccess, paneId: string, tabId: string): void {
  const { activeTabIdByPane } = tabs.get();
  if (activeTabIdByPane[paneId] !== tabId) return;
  const next = tabs
    .get()
    .getTabsForPane(paneId)
    .find(({ id }) => id !== tabId);
  tabs.write({ activeTabIdByPane: { ...activeTabIdByPane, [paneId]: next?.id ?? null } });
}

export function createSelectActions(tabs: TabAccess): SelectActions {
  /** Answers the pane that shows the tab from now on. */
  function bringToPane(tabId: string, moveToActivePane: boolean): string {
    const activePane = tabs.panes.activeLeafId();
    const tab = tabs.findTab(tabId);
    const pane = tab ? paneOf(tab) : activePane;
    const isLeaf = listPaneLeafIds(tabs.panes.layout().rootPane).includes(pane);
    if (pane === activePane || (isLeaf && !moveToActivePane)) return pane;
    if (isLeaf) releasePaneEntry(tabs, pane, tabId);
    tabs.get().updateTab(tabId, { paneId: activePane });
    return activePane;
  }

  return {
    handleSelectTab: (tabId, { moveToActivePane = false } = {}) => {
      const pane = bringToPane(tabId, moveToActivePane);
      tabs.panes.setActivePane(pane);
      if (tabs.get().activeTabId !== tabId) {
        logger.info(LogCategory.CHAT, `TabStore: Switching to tab ${tabId}`);
        tabs.get().setActiveTabId(tabId);
        setTimeout(() => tabs.get().scrollToTab(tabId));
      } else tabs.get().setActiveTabIdForPane(pane, tabId);
    },
  };
}
