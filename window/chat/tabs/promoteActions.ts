/*
 * Gives the chat of a background session a tab of its own. If a chat tab for the session is
 * already open, it's only activated and scrolled to. Otherwise the chat is added to the registry
 * if it's missing there, and a new tab takes over the pane and group of its parent. A single write
 * then adds the tab and makes it active.
 */
import { LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { attemptStep } from "../attempt";
import { getChatRegistryStore } from "../registry/chatRegistry";
import type { TabAccess } from "./access";
import { paneOf } from "./tabKinds";
import type { Tab, TabActions } from "./types";

export type PromoteActions = Pick<TabActions, "promoteToTab">;

/** Opens a tab for the chat of an agent that runs in the background. */
export function createPromoteActions(tabs: TabAccess): PromoteActions {
  return {
    promoteToTab: ({ taskId, sessionId, name, parentSessionId, asSubagent = true, ...request }) => {
      const open = tabs.get().tabs.find(({ chatId, type }) => type === "chat" && chatId === sessionId);
      if (open) {
        logger.info(LogCategory.CHAT, `TabStore: promoteToTab reusing existing tab for session ${sessionId}`);
        tabs.get().setActiveTabId(open.id);
        tabs.get().scrollToTab(open.id);
        return;
      }
      const title = request.title || i18n.t("chat:tabStore.agentTabTitle", { name });
      const now = Date.now();
      void attemptStep(
        () => {
          const registry = getChatRegistryStore(tabs.get().currentPath).getState();
          if (registry.getChat(sessionId)) return;
          const record = { id: sessionId, title, createdAt: now, updatedAt: now, parentSessionId };
          registry.upsertChats([{ ...record, sessionType: "headless" }]);
        },
        "TabStore: promoteToTab failed to register session in registry (continuing)",
        LogCategory.CHAT,
      );

      const { tabs: list, tabGroups } = tabs.get();
      // The parent can be given by its tab's id or by its chat's id, so both are compared.
      const parent = list.find(({ id, chatId }) => id === parentSessionId || chatId === parentSessionId);
      const parentTab = tabs.findTab(parentSessionId);
      const paneId = parentTab ? paneOf(parentTab) : tabs.panes.activePaneId();
      // Only a group that still exists is taken over. Otherwise the new tab would point to a
      // missing one.
      const groupId = tabGroups.find(({ id }) => id === parent?.groupId)?.id;
      const tab: Tab = {
        id: sessionId,
        chatId: sessionId,
        title,
        type: "chat",
        createdAt: now,
        updatedAt: now,
        isActive: true,
        ...(asSubagent && { subagentTaskId: taskId, isSubagent: true }),
        paneId,
        ...(parentSessionId && { parentSessionId }),
        ...(groupId && { groupId }),
      };
      // The tab goes right after the last one of its group, or to the end if it has no group. If
      // the group's tabs are at 0 and 1, the new one is inserted at 2.
      const lastOfGroup = groupId
        ? list.findLastIndex((other) => other.groupId === groupId)
        : list.length - 1;
      tabs.write({ tabs: list.toSpliced(lastOfGroup + 1, 0, tab), activeTabId: sessionId });
      setTimeout(() => tabs.get().scrollToTab(sessionId));
    },
  };
}
