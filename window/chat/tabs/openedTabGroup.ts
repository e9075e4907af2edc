/*
 * Puts a newly opened tab in a group with the tab it came from. Any source passes on its group,
 * but only a chat without one gets a new group, which also takes in the tab that spawned the chat.
 * A new group whose name can't be derived from the chat's title goes on to name generation.
 */
import { isDefaultChatTitle } from "../titles/chatTitles";
import type { TabAccess } from "./access";
import { deriveGroupNameFromTitle, GROUP_NAME_PLACEHOLDER } from "./groupNames";
import { triggerGroupNameGeneration } from "./nameGroup";

interface NewGroup {
  groupId: string;
  /**
   * True when the group was created with the placeholder as its name.
   */
  needsAutoName: boolean;
}

/** Gathers a chat, the tab it came from and the tab that it opened. Answers a group that this made. */
function applyOpenBrowserTabGrouping(tabs: TabAccess, sourceId: string, newId: string): NewGroup | null {
  const source = tabs.findTab(sourceId);
  if (!source) return null;
  const { addTabToGroup, createGroup, clearSpawnedByForTab, spawnedByTabId } = tabs.get();
  // Answers null because joining an existing group never calls for a name.
  const join = (groupId: string) => {
    addTabToGroup(newId, groupId);
    return null;
  };
  if (source.type !== "chat") return source.groupId ? join(source.groupId) : null;

  const spawnerId = spawnedByTabId[sourceId];
  const spawner = tabs.findTab(spawnerId);
  // The chat's own group wins over its spawner's. If the chat has none and the spawner is in g1,
  // the chat and the new tab both join g1. If they are in different groups, the spawner stays
  // where it is.
  const groupId = source.groupId ?? spawner?.groupId;
  if (groupId) {
    if (spawnerId) {
      if (!source.groupId) addTabToGroup(sourceId, groupId);
      if (spawner && !spawner.groupId) addTabToGroup(spawner.id, groupId);
      clearSpawnedByForTab(sourceId);
    }
    return join(groupId);
  }
  const name = deriveGroupNameFromTitle(source.title);
  const members = [...(spawnerId ? [spawnerId] : []), sourceId, newId];
  const created = createGroup(name ?? GROUP_NAME_PLACEHOLDER, null, members);
  clearSpawnedByForTab(sourceId);
  return { groupId: created, needsAutoName: !name };
}

/** Groups a newly opened tab with its source, names the group when nothing else does, and saves. */
export async function groupWithSource(tabs: TabAccess, sourceId: string, newId: string): Promise<void> {
  const created = applyOpenBrowserTabGrouping(tabs, sourceId, newId);
  if (created?.needsAutoName) {
    // Read after the group was created, so the titles include the other members too. If only
    // default titles remain, the list is empty and the fallback name is used.
    const titles = tabs
      .get()
      .getTabsInGroup(created.groupId)
      .map(({ title }) => title);
    triggerGroupNameGeneration(
      created.groupId,
      titles.filter((title) => !isDefaultChatTitle(title)),
      tabs.get,
    );
  }
}
