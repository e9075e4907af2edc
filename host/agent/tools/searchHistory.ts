import type { Chats } from "../../chats/chats";
import { searchHistory } from "../history/searchHistory";
import type { Tool } from "./tool";

export const createSearchHistory = (chats: Chats, projects: () => string[]): Tool => ({
  name: "SearchHistory",
  description:
    "Looks into past conversations: give a query to find where something was said, a chat_id to read that chat in full, or both to search in it.",
  parameters: {
    type: "object",
    properties: {
      query: { type: "string" },
      chat_id: { type: "string" },
      scope: {
        type: "string",
        enum: ["current", "vantre", "all"],
        description: "This project's chats (default), those of all projects, or agents' chats too",
      },
    },
  },
  inReadOnlyChats: true,
  prepare: ({ query, chat_id, scope }, { projectDir }) => ({
    run: async () => ({
      raw: await searchHistory(
        { query, chatId: chat_id, scope },
        { chats, project: projectDir, projects: projects() },
      ),
    }),
  }),
});
