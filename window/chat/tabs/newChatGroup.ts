import { LogCategory, logger } from "../../core";
import { isDefaultChatTitle } from "../titles/chatTitles";
import type { TabAccess } from "./access";
import { deriveGroupNameFromTitle, GROUP_NAME_PLACEHOLDER } from "./groupNames";
import { triggerGroupNameGeneration } from "./nameGroup";
import type { AddChatOptions, Tab } from "./types";

/** The group that a new chat joins. If it was started from a tab without a group, a new group is created for both. */
export function chooseGroupOfNewChat(tabs: TabAccess, options: AddChatOptions): string | undefined {
  if (options.ungrouped) return undefined;
  if (options.groupId) return options.groupId;
  if (!options.sourceChatId) return openGroupOfActiveTab(tabs);
  const source = tabs.findTab(options.sourceChatId);
  return source && (source.groupId || groupAround(tabs, source));
}

/** The active tab's group, which new tabs join unless it's collapsed. */
export function openGroupOfActiveTab(tabs: TabAccess): string | undefined {
  const groupId = tabs.findTab(tabs.get().activeTabId)?.groupId;
  const group = tabs.get().tabGroups.find(({ id }) => id === groupId);
  if (!group?.isCollapsed) return group?.id;
  logger.info(LogCategory.CHAT, `TabStore: Not inheriting collapsed group ${groupId}`);
  return undefined;
}

function groupAround(tabs: TabAccess, source: Tab): string {
  const name = deriveGroupNameFromTitle(source.title);
  const groupId = tabs.get().createGroup(name ?? GROUP_NAME_PLACEHOLDER, null, [source.id]);
  if (!name)
    triggerGroupNameGeneration(groupId, isDefaultChatTitle(source.title) ? [] : [source.title], tabs.get);
  return groupId;
}
