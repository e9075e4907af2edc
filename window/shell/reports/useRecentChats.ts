import { useMemo } from "react";
import { type ChatRecord, useChatRegistry, useTabs } from "../../chat";

const MOST_CHATS = 10;

/** The project's most recently used chats, with or without a tab. */
export function useRecentChats(projectPath: string): ChatRecord[] {
  const tabs = useTabs();
  const { chatsById, listActive, listInactive } = useChatRegistry((registry) => registry, projectPath);
  // biome-ignore lint/correctness/useExhaustiveDependencies: both lists change with `chatsById`
  return useMemo(() => {
    const open = new Set(tabs.filter(({ type }) => type === "chat").map(({ id }) => id));
    return [...listActive(open), ...listInactive(open)]
      .sort((a, b) => b.updatedAt - a.updatedAt)
      .slice(0, MOST_CHATS);
  }, [tabs, chatsById]);
}
