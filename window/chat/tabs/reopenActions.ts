/*
 * Brings back the most recently closed tab or group whose content can still be shown. The stack of
 * closed entries is walked from its newest end, and each entry's tabs are looked up on disk or
 * created again. The first entry that yields a tab is opened and selected. It leaves the stack
 * together with the newer entries that yielded nothing. Calls are queued, because two running at
 * once would read the same stack and take the same entry.
 */
import { LogCategory, logger } from "../../core";
import { hostAPI } from "../hostAPI";
import { hasDraft } from "../input/drafts";
import { promptInputStore } from "../input/promptInputStore";
import { getChatStorage } from "../persistence/chatStorage";
import type { TabAccess } from "./access";
import { hasLeft } from "./closeActions";
import { closedEntryKey } from "./closedTabs";
import { withGroup } from "./groupActions";
import { recordChatProject } from "./recordChatProject";
import { releasePaneEntry } from "./selectActions";
import { paneOf } from "./tabKinds";
import type { ClosedTabEntry, Tab, TabActions } from "./types";
import { restoreChoices } from "./unsentChoices";

export type ReopenActions = Pick<TabActions, "reopenLastClosedTab">;

/**
 * Returns the closed tab if its content still exists, with the chat's current title. If the check fails, the tab is
 * returned too.
 */
async function findOnDisk(tab: Tab, projectPath: string): Promise<Tab | undefined> {
  try {
    if (tab.type === "chat") {
      // An empty answer leaves `chat` undefined, which the caller takes as a chat that no longer
      // exists.
      const [chat] = await getChatStorage(projectPath).fetchChatsByIds([tab.id]);
      return chat && { ...tab, title: chat.title };
    }
    if (tab.type !== "file") return tab;
    // Only null counts as a missing file. If the host doesn't have this function, the result is
    // undefined and the file counts as there. A tab without a path counts as missing.
    const isThere = tab.filePath && (await hostAPI().getFileLastModified?.(tab.filePath)) !== null;
    return isThere ? tab : undefined;
  } catch (error) {
    logger.warn(
      LogCategory.CHAT,
      `TabStore: resourceExistsForTab check failed for ${tab.id} {}`,
      String(error),
    );
    return tab;
  }
}

export function createReopenActions(tabs: TabAccess): ReopenActions {
  // Filters the stack as it is now, not the copy that `reopenLast` began with, so tabs closed
  // during its awaits stay in it.
  const drop = (keys: ReadonlySet<string>) =>
    tabs.write({
      closedTabStack: tabs.get().closedTabStack.filter((entry) => !keys.has(closedEntryKey(entry))),
    });

  /** Prepares a closed tab for reopening. A chat in which nothing was sent gets its earlier settings back. */
  async function revive(
    tab: Tab,
    projectPath: string,
    wasEphemeral: boolean,
    groupName?: string,
  ): Promise<Tab | undefined> {
    await hasLeft(tab.id);
    const found = await findOnDisk(tab, projectPath);
    if (found) return found;
    // A missing chat is only given up if it was stored before and holds no draft. One that existed
    // only in the window, or has unsent text, is created again below.
    if (!wasEphemeral && !(await hasDraft(projectPath, tab.id))) {
      const what = groupName ? "group-member" : "closed-tab entry";
      const when = groupName ? ` while reopening group ${groupName}` : "";
      logger.info(LogCategory.CHAT, `TabStore: Dropping stale ${what} ${tab.id} (resource missing)${when}`);
      return undefined;
    }
    const inGroup = groupName ? ` in group ${groupName}` : "";
    try {
      // The chat keeps its old id, since its choices and its input are looked up by it.
      await getChatStorage(projectPath).createChat(tab.title, tab.id);
      restoreChoices(tab.id);
      promptInputStore.getState().storeInput(tab.id, projectPath);
      return tab;
    } catch (error) {
      logger.warn(
        LogCategory.CHAT,
        `TabStore: createChat failed while reopening ${tab.id}${inGroup} {}`,
        String(error),
      );
      return undefined;
    }
  }

  async function reviveAll(entry: ClosedTabEntry, projectPath: string): Promise<Tab[]> {
    if (entry.kind === "tab") {
      const tab = await revive(entry.tab, projectPath, entry.wasEphemeral === true);
      return tab ? [tab] : [];
    }
    const revived: Tab[] = [];
    for (const tab of entry.tabs) {
      const wasEphemeral = entry.ephemeralTabIds?.includes(tab.id) ?? false;
      const again = await revive(tab, projectPath, wasEphemeral, entry.group.name);
      if (again) revived.push(again);
    }
    return revived;
  }

  /** Opens the tab in the pane. If it's already open, it's only moved when its group is reopened. */
  function open(tab: Tab, groupId: string | undefined, paneId: string): void {
    const held = tabs.findTab(tab.id);
    if (!held) return tabs.get().addTab({ ...withGroup(tab, groupId), isActive: true, paneId });
    if (!groupId) return;
    // The old pane has to let go of the tab before the tab moves. Otherwise its entry would name a
    // tab that is now in another pane.
    if (paneOf(held) !== paneId) releasePaneEntry(tabs, paneOf(held), held.id);
    tabs.get().updateTab(held.id, { groupId, paneId });
  }

  function reopen(entry: ClosedTabEntry, revived: Tab[]): void {
    const paneId = tabs.panes.activePaneId();
    const isOpenGroup = (id: string | undefined) => tabs.get().tabGroups.some((group) => group.id === id);
    // The group must be back before its tabs are opened, because the loop leaves out the id of a
    // group that isn't open.
    if (entry.kind === "group" && !isOpenGroup(entry.group.id))
      tabs.write({ tabGroups: [...tabs.get().tabGroups, entry.group] });
    for (const tab of revived) {
      const groupId = entry.kind === "group" ? entry.group.id : tab.groupId;
      open(tab, isOpenGroup(groupId) ? groupId : undefined, paneId);
    }
    // `revived` must not be empty here. `reopenLast` skips entries without tabs.
    tabs.get().handleSelectTab(revived[0].id);
  }

  async function reopenLast(): Promise<boolean> {
    const { currentPath, closedTabStack } = tabs.get();
    if (!currentPath) return false;
    const done = new Set<string>();
    for (const entry of closedTabStack.toReversed()) {
      // Noted before the lookup, so that an entry that yields nothing is dropped too and isn't
      // tried again by the next call.
      done.add(closedEntryKey(entry));
      const revived = await reviveAll(entry, currentPath);
      if (revived.length === 0) continue;
      // Closing a chat's tab has removed the chat from this window.
      for (const { id, type } of revived) if (type === "chat") recordChatProject(id, currentPath);
      drop(done);
      reopen(entry, revived);
      logger.info(
        LogCategory.CHAT,
        `TabStore: Reopened ${closedEntryKey(entry)} with ${revived.length} tab(s)`,
      );
      return true;
    }
    drop(done);
    return false;
  }

  // Tabs are reopened one after another, so that each call takes the next closed tab.
  let last: Promise<unknown> = Promise.resolve();
  return {
    reopenLastClosedTab: () => {
      const reopened = last.then(reopenLast);
      // The queue goes on after a failed call, while the caller still gets the error through
      // `reopened`.
      last = reopened.catch(() => {});
      return reopened;
    },
  };
}
