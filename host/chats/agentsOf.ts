/*
 * Picks the headless chats whose direct parent is the given chat.
 */
import type { ListedChat } from "./chats";

export const agentsOf = (chatId: string, records: ListedChat[]): ListedChat[] =>
  records.filter(
    ({ sessionType, parentSessionId }) => sessionType === "headless" && parentSessionId === chatId,
  );
