import type { ChatRecord, GroupMemory, Tab, TabGroup } from "../../chat";

export interface ChatGroup {
  /** open and closed chats of one group have different keys, so that they collapse separately */
  key: string;
  name: string;
  color: string;
  chats: ChatRecord[];
}

export interface GroupedChats {
  groups: ChatGroup[];
  ungrouped: ChatRecord[];
}

function sortInto(
  chats: ChatRecord[],
  headers: Omit<ChatGroup, "chats">[],
  keyOf: (chatId: string) => string | undefined,
): GroupedChats {
  const groups = new Map<string | undefined, ChatGroup>();
  for (const header of headers) if (!groups.has(header.key)) groups.set(header.key, { ...header, chats: [] });
  const ungrouped: ChatRecord[] = [];
  for (const chat of chats) (groups.get(keyOf(chat.id))?.chats ?? ungrouped).push(chat);
  return { groups: [...groups.values()].filter((group) => group.chats.length > 0), ungrouped };
}

/** Groups the open chats like their tabs. */
export function groupActiveChats(chats: ChatRecord[], tabs: Tab[], tabGroups: TabGroup[]): GroupedChats {
  const headers = tabGroups
    .toSorted((a, b) => a.position - b.position)
    .map(({ id, name, color }) => ({ key: id, name, color }));
  return sortInto(chats, headers, (chatId) => tabs.find(({ id }) => id === chatId)?.groupId);
}

/** Groups the closed chats as their tabs were grouped when they were closed. */
export function groupHistoryChats(chats: ChatRecord[], memory: GroupMemory): GroupedChats {
  const headers = Object.values(memory).map(({ groupId, groupName, groupColor }) => ({
    key: `history:${groupId}`,
    name: groupName,
    color: groupColor,
  }));
  const { groups, ungrouped } = sortInto(
    chats,
    headers,
    (chatId) => memory[chatId] && `history:${memory[chatId].groupId}`,
  );
  return { groups: groups.sort((a, b) => a.name.localeCompare(b.name)), ungrouped };
}
