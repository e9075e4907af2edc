import { join } from "node:path";

/** A profile with its own chats in every project. The host only uses the default one. */
export type DataProfile = "default" | "guest";

export interface ChatFolder {
  path: string;
  /** the user's attachments, and pictures that tools made */
  media: string;
  /** tool results that are too long for the conversation */
  toolOutput: string;
  /**
   * The tool calls that belong to the last reply. If Vantre's window closes before it has stored this reply, the
   * missing part is restored from them.
   */
  calls: string;
}

/** The folder that holds all chats of a project. `project` is the project's own folder. */
export const chatsFolder = (project: string, profile: DataProfile): string =>
  join(project, ".vantre", profile === "guest" ? "chats.guest" : "chats");

export function chatFolder(chats: string, chatId: string): ChatFolder {
  if (!isFileName(chatId)) throw new Error(`"${chatId}" can't name a chat.`);
  const path = join(chats, `chat-${chatId}`);
  return {
    path,
    media: join(path, "media"),
    toolOutput: join(path, "tool-output"),
    calls: join(path, "calls.jsonl"),
  };
}

/** Whether a text can name a file. Names that lead out of their folder, such as "..", can't. */
export const isFileName = (text: string): boolean =>
  typeof text === "string" && /^[^/\\\0]{1,200}$/.test(text) && text !== "." && text !== "..";
