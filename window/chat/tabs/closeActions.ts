import { LogCategory } from "../../core";
import { attemptStep } from "../attempt";
import { needs } from "../needs";
import { getChatStorage } from "../persistence/chatStorage";
import { chatStore } from "../store/chatStore";
import type { TabAccess } from "./access";
import { closedCopy, pushClosedTabEntry } from "./closedTabs";
import { rememberChatGroup } from "./groupMemory";
import { chatTabIds } from "./tabKinds";
import type { ClosedTabEntry, Tab, TabActions, TabGroup } from "./types";
import { keepChoices } from "./unsentChoices";

export type CloseActions = Pick<TabActions, "handleCloseTab">;

/** Whether nothing was sent in the chat. Such a chat is deleted with its tab, even if it has a draft. */
export function isUnsentChat({ id, type }: Tab, projectPath: string): boolean {
  if (type !== "chat") return false;
  const { _messagesBySession, getChatStateBySession } = chatStore.getState();
  const isEmpty = getChatStateBySession(id)?._messagesLoaded === true && !_messagesBySession.get(id)?.length;
  return isEmpty || getChatStorage(projectPath).isEphemeral(id);
}

const leaving = new Map<string, Promise<unknown>>();

/** Waits for a closed tab's clean-up, which would otherwise remove the chat of a reopened tab. */
export const hasLeft = async (tabId: string): Promise<void> => void (await leaving.get(tabId));

export function createCloseActions(tabs: TabAccess): CloseActions {
  function rememberGroup(projectPath: string, tab: Tab, group: TabGroup): void {
    rememberChatGroup(projectPath, tab.id, group);
  }

  /** A group's last tab is stored together with the group, so that both can be reopened. */
  function pushClosed(tab: Tab, group: TabGroup | undefined, wasEphemeral: boolean): void {
    const isLastOfGroup = group && tabs.get().getTabsInGroup(group.id).length === 1;
    const entry: ClosedTabEntry = isLastOfGroup
      ? {
          kind: "group",
          group: { ...group },
          tabs: [closedCopy(tab)],
          ...(wasEphemeral && { ephemeralTabIds: [tab.id] }),
        }
      : { kind: "tab", tab: closedCopy(tab), wasEphemeral };
    tabs.write({
      closedTabStack: pushClosedTabEntry(tabs.get().closedTabStack, entry, (older) =>
        older.kind === "tab"
          ? older.tab.id === tab.id
          : entry.kind === "group" && older.group.id === entry.group.id,
      ),
    });
  }

  /** Removes a closed tab's data, after the views have stopped showing it. */
  async function cleanUp(projectPath: string, tab: Tab, isOfTaskGraph: boolean, forgetsUnsent: boolean) {
    // A file's unsaved text was already saved or discarded, as the user chose.
    if (tab.type === "file") return;
    const isOpenAgain = tabs.findTab(tab.id) !== undefined;
    if (tab.type === "chat" && !isOfTaskGraph && !isOpenAgain) {
      await getChatStorage(projectPath).closeChat(tab.id, forgetsUnsent);
      await attemptStep(
        () => chatStore.getState().purgeSession(tab.id),
        `TabStore: Failed to purge session for chat ${tab.id}:`,
        LogCategory.CHAT,
      );
    }
    await attemptStep(
      () => needs.ensureFileDiffSync(chatTabIds(tabs.get().tabs), tabs.get().currentPath),
      `TabStore: Failed to clean file diffs for chat ${tab.id}:`,
      LogCategory.CHAT,
    );
  }

  return {
    handleCloseTab: async (tabId, { skipStackCapture = false, forgetsUnsent = !skipStackCapture } = {}) => {
      const tab = tabs.findTab(tabId);
      const { currentPath, tabGroups } = tabs.get();
      if (!tab || !currentPath) return;
      const isOfTaskGraph = needs.isDagChildChat(tab.id);
      const { dockedBrowserTabs, removeTab } = tabs.get();
      if (dockedBrowserTabs[tabId]) removeTab(dockedBrowserTabs[tabId]);
      if (tab.type === "review" && tab.chatId) needs.resetReviewScroll(tab.chatId);
      const group = tabGroups.find(({ id }) => id === tab.groupId);
      if (tab.type === "chat" && group) rememberGroup(currentPath, tab, group);
      const isUnsent = isUnsentChat(tab, currentPath);
      if (isUnsent) keepChoices(tabId);
      if (!skipStackCapture) pushClosed(tab, group, isUnsent);
      needs.clearTabStatus(tabId);
      tabs.get().removeTab(tabId);
      const left = new Promise((resolve) => setTimeout(resolve)).then(() =>
        attemptStep(
          // The host decides whether anything was sent in the chat, since this page may not have loaded it.
          () => cleanUp(currentPath, tab, isOfTaskGraph, forgetsUnsent),
          `Error in deferred closeTab cleanup for tab ${tabId}:`,
          LogCategory.CHAT,
        ),
      );
      leaving.set(tabId, left);
      void left.then(() => leaving.get(tabId) === left && leaving.delete(tabId));
    },
  };
}
