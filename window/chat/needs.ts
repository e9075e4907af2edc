import type { ModelPreset, PermissionMode } from "../../contract";
import { createNeeds } from "../core";
import type { StreamBlock } from "./messages/streamBlocks";
import type { ChatRecord } from "./registry/types";
import type { ChatSessionState } from "./store/chatState";

/** From `window/context`: the pictures in tool results. */
interface ContextServices {
  extractImagesFromToolResult(content: unknown): { filePath?: string | null }[];
  stubMediaInToolResult(item: unknown): unknown;
}

/** From `window/edits`: the file diffs of chats and what is remembered of their review. */
interface EditServices {
  ensureFileDiffSync(openChatIds: ReadonlySet<string>, projectPath?: string | null): Promise<void>;
  setFileDiffProject(projectPath: string): void;
  loadFileDiffsOfChat(chatId: string): void;
  releaseMediaObjectUrl(mediaRef: string): void;
  releaseAllMediaObjectUrls(): void;
  disposeReviewSession(chatId: string): void;
  /** the chat's review opens at the top next time */
  resetReviewScroll(chatId: string): void;
}

interface PromptOfTurn {
  userText: string;
  /** what the model reads in its place */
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

/** From `window/engine`: the turns of chats and their agents. */
interface EngineServices {
  /** expands what the text names with a slash */
  readPrompt(chatId: string, text: string, place: { project: string }): Promise<PromptOfTurn>;
  handleUserMessage(message: FirstMessage): Promise<unknown>;
  /** of the chat's running workflow; nothing happens without one */
  updatePermissionModeForSession(chatId: string, mode: PermissionMode): void;
  /** cuts a reply that was stored as plain text into blocks */
  parseResponseText(text: string): StreamBlock[];
  getGroupNamingAgent(): Promise<GroupNamingAgent | undefined>;
  /** From `window/taskgraph`: a chat that a running plan works with, whether it has a tab or not */
  isDagChildChat(chatId: string): boolean;
}

/** From `window/workspace` and `window/studio`. */
interface WorkspaceServices {
  clearTabStatus(tabId: string): void;
  confirmClose(tab: { tabId: string; tabTitle: string }): Promise<"keep" | "close" | "always">;
  touchStudioChat(projectPath: string, chatId: string, time: number): void;
  reloadStudioChats(projectPath: string): void;
}

/** From this room itself: what storing a chat changes in the stores that are built on the storage. */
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
    WorkspaceServices {}

export const { needs, connect: connectChat } = createNeeds<ChatNeeds>("chat");
