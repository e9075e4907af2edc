import type { ListedChat } from "./chats";

/** The chats of the agents that worked for the chat with this id. */
export const agentsOf = (chatId: string, records: ListedChat[]): ListedChat[] =>
  records.filter(
    ({ sessionType, parentSessionId }) => sessionType === "headless" && parentSessionId === chatId,
  );
