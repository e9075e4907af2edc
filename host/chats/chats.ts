import type { ChatMessage, ChatMetadata, ConversationSnapshot, PermissionMode } from "../../contract";
import type { Caller } from "../channels";
import type { Project } from "../storage/knownProjects";
import type { Seal } from "../storage/seals";
import type { ChatFolder } from "./chatFolder";

/** What is kept about a chat beside its messages. */
export interface ChatRecord extends ChatMetadata {
  isOpen: boolean;
  permissionMode: PermissionMode;
  /** what the user allowed for the rest of the chat; commands stand in `allowedCommands` */
  grants?: ChatGrant[];
  /** vouches for the mode and all grants */
  seal?: string;
}

/** A chat in the project's list. It has no rights, since the list is read without checking the seals. */
export type ListedChat = Omit<ChatRecord, "permissionMode" | "allowedCommands" | "grants" | "seal">;

export interface ChatGrant {
  kind: string;
  value: unknown;
}

export interface NewChat {
  id: string;
  title: string;
  /** Who began the chat, if it wasn't the user: an agent, a routine or a benchmark. */
  sessionType?: "headless" | "routine" | "benchmark";
  parentSessionId?: string;
  permissionMode?: PermissionMode;
}

/** What has changed about a chat, as listeners are told. */
export interface ChatChange {
  project: Project;
  chatId: string;
  /** the page that asked for it; nothing for the host's own changes */
  by?: Caller;
  title?: string;
  historyRevision?: number;
  permissionMode?: PermissionMode;
  /** the list of the project's chats has changed */
  isListChanged?: boolean;
  isRemoved?: boolean;
  /** nothing was ever sent in the removed chat */
  isUnsent?: boolean;
  /** the chat was taken to another project, where it keeps its id */
  isMoved?: boolean;
}

/** The conversations of all projects, for the families of the host that work with them. */
export interface Chats {
  newChatMode(): PermissionMode;
  /** where a chat keeps its files; the folder may not exist yet */
  folder(project: Project, chatId: string): ChatFolder;
  /** the seal that vouches for files in the project's folder that give a right or start something */
  seal(project: Project): Seal;
  /** null for a chat without a record */
  record(project: Project, chatId: string): Promise<ChatRecord | null>;
  /** newest first, agents' chats included */
  records(project: Project): Promise<ListedChat[]>;
  /** leaves a chat that exists as it is */
  create(project: Project, chat: NewChat): Promise<ChatRecord>;
  /**
   * Notes that a chat isn't open any more, so that a window without saved tabs doesn't show it. Answers false when
   * there is no such chat.
   */
  close(project: Project, chatId: string): Promise<boolean>;
  /** Makes a chat and keeps its first message until the page sends it. `sentAs` is the message's id. */
  start(
    project: Project,
    chat: Omit<NewChat, "id">,
    text: string,
    page: Caller,
  ): Promise<{ chatId: string; sentAs: string }>;
  /** allows something for the rest of the chat; for the kind "bash", `value` is how a command begins */
  grant(project: Project, chatId: string, kind: string, value: unknown): Promise<void>;
  /** null when there is no such chat */
  setPermissionMode(project: Project, chatId: string, mode: PermissionMode): Promise<ChatRecord | null>;

  /** an unknown chat has an empty history at revision 0 */
  history(project: Project, chatId: string): Promise<ConversationSnapshot>;
  /** puts the messages in the place of the chat's history; never for a chat whose turn a window runs */
  writeHistory(
    project: Project,
    chatId: string,
    messages: ChatMessage[],
    activeBranchPath: string[],
  ): Promise<ConversationSnapshot>;

  /** Takes a project's folder away, and whatever the program keeps elsewhere for the chats in it. */
  removeWithFolder(project: Project, removeFolder: () => Promise<unknown>): Promise<void>;

  onChange(listener: (change: ChatChange) => void): void;
}
