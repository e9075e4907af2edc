/*
 * Opens the review of a chat as a tab right behind the chat's own, or activates the one that is
 * already open. The tab's id is derived from the chat's id, so a chat has one review tab at most.
 */
import { needs } from "../needs";
import type { TabAccess } from "./access";
import { paneOf, reviewTabId, reviewTabTitle } from "./tabKinds";
import type { Tab, TabActions } from "./types";

export type ReviewTabActions = Pick<TabActions, "handleOpenReviewTab">;

export function createReviewTabActions(tabs: TabAccess): ReviewTabActions {
  function insertTab(id: string, chatId: string, title: string, paneId: string | undefined): void {
    const chatTab = tabs.findTab(chatId);
    const now = Date.now();
    const tab: Tab = {
      id,
      title: reviewTabTitle(title),
      type: "review",
      createdAt: now,
      updatedAt: now,
      isActive: true,
      chatId,
      ...(chatTab?.groupId && { groupId: chatTab.groupId }),
      paneId: paneId || (chatTab ? paneOf(chatTab) : tabs.panes.activePaneId()),
      ...(tabs.projectPath && { projectPath: tabs.projectPath }),
    };
    const list = tabs.get().tabs;
    // If the chat's tab is at 1, the review goes to 2. Without a chat tab, it goes to the end.
    const position = chatTab ? list.indexOf(chatTab) + 1 : list.length;
    tabs.write({ tabs: list.toSpliced(position, 0, tab) });
  }

  return {
    handleOpenReviewTab: async (chatId, title, paneId) => {
      const id = reviewTabId(chatId);
      // An open review keeps its title and pane. The arguments only matter for a new tab.
      if (!tabs.findTab(id)) insertTab(id, chatId, title, paneId);
      needs.clearTabStatus(id);
      tabs.get().setActiveTabId(id);
      tabs.get().scrollToTab(id);
    },
  };
}
