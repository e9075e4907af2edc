import type { ModelPreset, PermissionMode, ToolEventContent, ToolPayload } from "../../contract";
import { createNeeds } from "../core";
import type { StreamBlock } from "./messages/streamBlocks";
import type { ChatRecord } from "./registry/types";
import type { ChatSessionState } from "./store/chatState";

/** From `window/context`: images in tool results. */
interface ContextServices {
  extractImagesFromToolResult(content: unknown): { filePath?: string | null }[];
  stubMediaInToolResult(item: unknown): unknown;
}

/** From `window/edits`: the chats' file diffs and the state of their review. */
interface EditServices {
  ensureFileDiffSync(openChatIds: ReadonlySet<string>, projectPath?: string | null): Promise<void>;
  setFileDiffProject(projectPath: string): void;
  loadFileDiffsOfChat(chatId: string): void;
  disposeReviewSession(chatId: string): void;
  /** makes the chat's review begin at the top the next time */
  resetReviewScroll(chatId: string): void;
}

interface PromptOfTurn {
  userText: string;
  /** the text that the model reads in place of `userText` */
  llmTextOverride?: string;
}

interface FirstMessage extends PromptOfTurn {
  sessionId: string;
  sentAs?: string[];
  currentPath: string;
  workflowMode: "agentic" | "manual";
  fileEditingAllowed: boolean;
  permissionMode?: PermissionMode;
}

interface GroupNamingAgent {
  run(
    input: { groupId: string; tabTitles: string[] },
    context: {
      sessionId: string;
      projectPath: string;
      chatHistory: never[];
      selectedFiles: never[];
      modelPresets: { small: ModelPreset | null; large: null; custom: null };
      additionalContext: string;
    },
  ): Promise<{ status: string; data?: { name?: string }; error?: unknown }>;
}

/** From `window/engine`: turns and agents. */
interface EngineServices {
  /** adds the instructions of the commands and skills that the text names */
  readPrompt(chatId: string, text: string, place: { project: string }): Promise<PromptOfTurn>;
  handleUserMessage(message: FirstMessage): Promise<unknown>;
  /** changes the mode of the chat's running workflow, if there is one */
  updatePermissionModeForSession(chatId: string, mode: PermissionMode): void;
  /** splits a reply that was stored as plain text into blocks */
  parseResponseText(text: string): StreamBlock[];
  getGroupNamingAgent(): Promise<GroupNamingAgent | undefined>;
  /** From `window/taskgraph`: whether a running plan uses the chat, with or without a tab */
  isDagChildChat(chatId: string): boolean;
}

/** From `window/transcript`. */
interface TranscriptServices {
  /** the result of a call whose open question the user's next message answers; undefined for other calls */
  resultBeforeMessage(call: ToolEventContent): ToolPayload | undefined;
}

/** From `window/workspace` and `window/studio`. */
interface WorkspaceServices {
  clearTabStatus(tabId: string): void;
  confirmClose(tab: { tabId: string; tabTitle: string }): Promise<"keep" | "close" | "always">;
  touchStudioChat(projectPath: string, chatId: string, time: number): void;
  reloadStudioChats(projectPath: string): void;
}

/** From this folder: functions of the stores that the storage code can't import, since they import it. */
export interface StoresOnStorage {
  setSessionProject(chatId: string, projectPath: string): void;
  purgeSession(chatId: string): void;
  getChatState(chatId: string): ChatSessionState | null;
  upsertChatRecord(projectPath: string, record: ChatRecord): void;
}

export interface ChatNeeds
  extends StoresOnStorage,
    ContextServices,
    EditServices,
    EngineServices,
    TranscriptServices,
    WorkspaceServices {}

export const { needs, connect: connectChat } = createNeeds<ChatNeeds>("chat");
