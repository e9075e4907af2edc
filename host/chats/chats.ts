import type { ChatMessage, ChatMetadata, ConversationSnapshot, PermissionMode } from "../../contract";
import type { Caller } from "../channels";
import type { Project } from "../storage/knownProjects";
import type { Seal } from "../storage/seals";
import type { ChatFolder } from "./chatFolder";

export interface ChatRecord extends ChatMetadata {
  isOpen: boolean;
  /** whether the user gave the title; then the program never replaces it */
  isNamedByUser?: boolean;
  permissionMode: PermissionMode;
  /** what the user allowed for the rest of the chat, except for commands (see `allowedCommands`) */
  grants?: ChatGrant[];
  /**
   * a signature, which proves that this program stored the mode and the grants, and not somebody who edited the file
   */
  seal?: string;
}

/**
 * A chat in the project's list. Its permission mode and grants are left out, since only `record` checks their
 * signature.
 */
export type ListedChat = Omit<ChatRecord, "permissionMode" | "allowedCommands" | "grants" | "seal">;

export interface ChatGrant {
  kind: string;
  value: unknown;
}

export interface NewChat {
  id: string;
  title: string;
  /** Who began the chat, if it wasn't the user: an agent, a routine (a task that runs at set times) or a benchmark. */
  sessionType?: "headless" | "routine" | "benchmark";
  parentSessionId?: string;
  permissionMode?: PermissionMode;
}

export interface ChatChange {
  project: Project;
  chatId: string;
  /** the page (one loaded window of Vantre) that made the change; undefined if the host made it */
  by?: Caller;
  title?: string;
  historyRevision?: number;
  /** the turn that has added a question or a reply */
  turnToken?: string;
  permissionMode?: PermissionMode;
  isListChanged?: boolean;
  isRemoved?: boolean;
  /** nothing was ever sent in the removed chat */
  isUnsent?: boolean;
  /** the chat was taken to another project, where it keeps its id */
  isMoved?: boolean;
}

export interface Chats {
  newChatMode(): PermissionMode;
  /** where a chat keeps its files; the folder may not exist yet */
  folder(project: Project, chatId: string): ChatFolder;
  /**
   * returns the project's signing functions. They show whether this program wrote a file, so that nobody can gain
   * rights or start programs with a forged file.
   */
  seal(project: Project): Seal;
  record(project: Project, chatId: string): Promise<ChatRecord | null>;
  /** all chats of the project, newest first, including those that agents started */
  records(project: Project): Promise<ListedChat[]>;
  /** Makes a chat. If it exists already, nothing changes. */
  create(project: Project, chat: NewChat): Promise<ChatRecord>;
  /**
   * Marks a chat as closed, so that windows no longer open its tab at their start. Returns false for an unknown chat.
   */
  close(project: Project, chatId: string): Promise<boolean>;
  /**
   * Makes a new chat at the request of an agent. The window `page` then sends `text` there as the first message, whose
   * id is `sentAs`.
   */
  start(
    project: Project,
    chat: Omit<NewChat, "id">,
    text: string,
    page: Caller,
  ): Promise<{ chatId: string; sentAs: string }>;
  /** allows something for the rest of the chat; for "bash", `value` is how the allowed commands begin */
  grant(project: Project, chatId: string, kind: string, value: unknown): Promise<void>;
  setPermissionMode(project: Project, chatId: string, mode: PermissionMode): Promise<ChatRecord | null>;

  /** returns an empty history with revision 0 if the chat doesn't exist */
  history(project: Project, chatId: string): Promise<ConversationSnapshot>;
  /** replaces the chat's whole history; mustn't be called while a reply is being written in the chat */
  writeHistory(
    project: Project,
    chatId: string,
    messages: ChatMessage[],
    activeBranchPath: string[],
  ): Promise<ConversationSnapshot>;

  removeWithFolder(project: Project, removeFolder: () => Promise<unknown>): Promise<void>;

  onChange(listener: (change: ChatChange) => void): void;
}
