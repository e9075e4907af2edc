/*
 * Keeps one record per project that maps a chat's id to a copy of its group's id, name and color.
 * Both writers read the whole record, change one entry and store it again.
 */
import { getProjectStorageItem, setProjectStorageItem } from "../../core";
import type { TabGroup } from "./types";

/** The tab group of each closed chat, for the history of chats. */
export type GroupMemory = Record<string, { groupId: string; groupName: string; groupColor: string }>;

const KEY = "chat-group-map";

export const readGroupMemory = (projectPath: string): GroupMemory =>
  getProjectStorageItem<GroupMemory>(projectPath, KEY) ?? {};

export function rememberChatGroup(projectPath: string, chatId: string, { id, name, color }: TabGroup): void {
  const entry = { groupId: id, groupName: name, groupColor: color };
  setProjectStorageItem(projectPath, KEY, { ...readGroupMemory(projectPath), [chatId]: entry });
}

export function forgetChatGroup(projectPath: string, chatId: string): void {
  const { [chatId]: entry, ...others } = readGroupMemory(projectPath);
  // Nothing is written if the chat had no entry.
  if (entry) setProjectStorageItem(projectPath, KEY, others);
}
