/*
 * Prepares and runs a search through stored chats. The prepare step settles which projects are
 * involved and gets consent for their folders; the run step hands the same project list to the
 * search, so what is searched matches what consent was sought for. The current project is kept
 * apart from the others throughout.
 */
import { join } from "node:path";
import type { Chats } from "../../chats/chats";
import type { Project } from "../../storage/knownProjects";
import { searchHistory } from "../history/searchHistory";
import { readingConsent } from "./readingConsent";
import type { Tool } from "./tool";

export const createSearchHistory = (chats: Chats, projects: () => Promise<Project[]>): Tool => ({
  name: "SearchHistory",
  description:
    'Looks into past conversations: give a few words to find where they were said together, a chat_id to read that chat in full, or both to search in it. Scripts run "$VANTRE_SEARCH_HISTORY"; the file that $VANTRE_SEARCH_HISTORY_DOC names describes it.',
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
  async prepare({ query, chat_id, scope = "current" }, context) {
    const project = context.project;
    const chat = chat_id && (await chats.record(project, chat_id));
    // A chat_id outweighs scope here: if this project has that chat, no other project is looked
    // at, even with scope "all". An unknown id widens the look-up to all projects, even with scope
    // "current".
    const looksElsewhere = chat_id ? !chat : scope !== "current";
    const others = looksElsewhere ? (await projects()).filter((other) => other.id !== project.id) : [];
    const folders = [project, ...others].map(({ folder }) => join(folder, ".vantre"));
    const consent = await readingConsent("SearchHistory", folders, context);
    // Only a read_only consent gets its description replaced by the query or id; other kinds, and
    // undefined, pass through unchanged.
    return {
      subject: query || chat?.title,
      consent:
        consent?.type === "read_only"
          ? { type: "read_only", toolName: "SearchHistory", description: query ?? chat_id ?? "" }
          : consent,
      run: async () => ({
        raw: await searchHistory(
          { query, chatId: chat_id, scope },
          { chats, project, projects: others, reader: context.chatId },
        ),
      }),
    };
  },
});
