import { useEffect, useState } from "react";
import { type ChatRecord, getChatStorage, toChatRecord } from "../../chat";
import { LogCategory, logger } from "../../core";

const SHORTEST_QUERY = 2;
const TYPING_PAUSE_MS = 200;

/**
 * The chats whose title matches, including those on pages that aren't loaded; undefined while the query is too short. A
 * new value of `changes` repeats the search.
 */
export function useChatSearch(projectPath: string, query: string, changes: number) {
  const wanted = query.trim();
  const isSearching = wanted.length >= SHORTEST_QUERY;
  const [answer, setAnswer] = useState<{ wanted: string; chats: ChatRecord[] }>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a renamed or deleted chat changes what is found
  useEffect(() => {
    if (!isSearching) return setAnswer(undefined);
    let isCurrent = true;
    const timer = setTimeout(async () => {
      const found = await getChatStorage(projectPath)
        .searchChats(wanted)
        .catch((error) => {
          logger.error(LogCategory.CHAT, "ChatHistory: search failed {}", error);
          return [];
        });
      const chats = found
        .map(toChatRecord)
        .filter(({ sessionType }) => !sessionType || sessionType === "normal");
      if (isCurrent) setAnswer({ wanted, chats });
    }, TYPING_PAUSE_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [projectPath, wanted, isSearching, changes]);

  return isSearching ? { chats: answer?.chats ?? [], isLoading: answer?.wanted !== wanted } : undefined;
}
