import type { ApprovedPlanRecord, ApprovedTestPlanRecord } from "./approvedPlans";
import type { ChatMessage, PersistedWorkflowState, UserMessageVariant } from "./chatMessages";
import type { DecisionMaps } from "./fileDiffs";
import type { FileDiffChanges } from "./mergeFileDiffs";
import type { ModelPreset } from "./models";
import type { PermissionMode } from "./permissionModes";
import type { SavedTabState } from "./tabLayout";
import type { SavedDagState } from "./taskGraph";
import type { TurnReservation } from "./turns";
import type { ValueChange } from "./valueChange";
import type { WorkspaceMode } from "./workspaceMode";

/** Stored chats: their histories with revision numbers, the lists of chats, and other records beside each history. */

/** The host's copy of one chat's history; the revision grows with every accepted change and never falls. */
export interface ConversationSnapshot {
  messages: ChatMessage[];
  /** the ids of the shown messages, from the first to the last */
  activeBranchPath: string[];
  revision: number;
}

export interface AppendConversationNodeRequest {
  projectPath: string;
  chatId: string;
  token?: string;
  message: ChatMessage;
  parentId?: string;
  /** the text that a reply answers; it's stored with the parent message, under the reply's id */
  parentVariant?: UserMessageVariant;
  continuesTurn?: boolean;
  /** only if the message is a summary: the history's revision when it was summarised */
  expectedRevision?: number;
}

/**
 * A chat's history for a window: either the changes that lead from the window's copy to `revision`, or everything. Each
 * change applies to { activeBranchPath, messages }.
 */
export type HistoryUpdate =
  | { revision: number; changes: ValueChange[] }
  /** the messages as lines of JSON, which a window can read in steps */
  | { revision: number; activeBranchPath: string[]; lines: Uint8Array };

/**
 * How histories are sent. A long chat changes every two seconds while a reply streams in, so only the changes travel.
 * `known` is the revision that the window has, if any.
 */
export interface HistoryTransferRequests {
  "history:read"(project: string, chatId: string, known?: number): HistoryUpdate;
  /** `revision` is the one that the change starts from; returns the new revision */
  "history:commit"(project: string, chatId: string, change: ValueChange, revision: number): number;
  "history:append"(request: AppendConversationNodeRequest, known?: number): HistoryUpdate;
  "history:prepare-turn"(reservation: TurnReservation, known?: number): HistoryUpdate;
}

export const STALE_REVISION = "CHAT_HISTORY_STALE_REVISION";

export interface ChatMetadata {
  id: string;
  title: string;
  /** milliseconds */
  createdAt: number;
  updatedAt: number;
  sessionType?: "normal" | "headless" | (string & {});
  parentSessionId?: string;
  groupId?: string;
  groupName?: string;
  allowedCommands?: string[];
}

export interface ChatPageRequest {
  offset: number;
  limit: number;
}

export interface ChatPage {
  chats: ChatMetadata[];
  total: number;
  hasMore: boolean;
}

export interface ChatModelConfig {
  version: 1;
  mainModel: { provider_id: string; model_id: string } | null;
  reasoningEffort?: string | null;
  /** shown while the model's server is away, since a local model's id says nothing to the user */
  mainModelName?: string;
  /** the file of a model in the local engine; it identifies the model even after the model is uninstalled */
  mainModelFile?: string;
  /** the model runs on this machine, so the host sends the chat's text to no helper model elsewhere */
  isLocal?: boolean;
}

/** The modes that were chosen for a chat's next turn. */
export interface ChatModes {
  workflowMode?: string;
  studioMode?: string;
  /** the workspace to which the chat belongs */
  workspaceMode?: string;
}

/** Each view keeps its own fields here. */
interface ChatUiState {
  /** oldest first */
  resumeBannerDismissedKeys?: readonly string[];
  [field: string]: unknown;
}

export interface ChatRequests {
  /** returns an empty history at revision 0 for an unknown chat, and creates nothing */
  "chat:get-conversation-history"(project: string, chatId: string): ConversationSnapshot;
  /** rejects with STALE_REVISION in the message when `revision` is no longer the host's */
  "chat:commit-conversation-history"(
    project: string,
    chatId: string,
    messages: ChatMessage[],
    activeBranchPath: string[],
    revision: number,
  ): ConversationSnapshot;
  "chat:append-conversation-node"(request: AppendConversationNodeRequest): ConversationSnapshot;
  "chat:flush-messages"(project: string, chatId: string): void;
  "chat:flush-all-messages"(project: string): void;

  "chat:ensure-repo"(project: string): void;
  /**
   * Opens a folder as a project. Returns its real path and the project's id, which stays the same when the folder is
   * renamed. What a window has stored under one of the `otherNames` belongs to this project too.
   */
  "chat:settle-project"(path: string): { path: string; id: string; otherNames: string[] };
  "chat:is-available"(project: string): boolean;
  "chat:get-all-chats"(project: string): ChatMetadata[];
  "chat:get-active-chats"(project: string): ChatMetadata[];
  "chat:get-chats-by-ids"(project: string, chatIds: string[]): ChatMetadata[];
  "chat:get-chat-page"(project: string, page: ChatPageRequest): ChatPage;
  "chat:search-chats"(project: string, query: string): ChatMetadata[];
  "chat:reconcile-index"(project: string): { added: number; removed: number };
  "chat:get-current-chat-id"(project: string): string | null;
  /** without a mode the chat gets the one that was last chosen */
  "chat:create-chat"(project: string, title: string, chatId: string, permissionMode?: PermissionMode): string;
  "chat:switch-chat"(project: string, chatId: string): boolean;
  /** `forgetsUnsent` deletes a chat that has never had a message */
  "chat:close-chat"(project: string, chatId: string, forgetsUnsent?: boolean): boolean;
  "chat:delete-chat"(project: string, chatId: string): boolean;
  /** A title that the program made up (`isMadeUp`) doesn't replace one that the user gave. Then this returns false. */
  "chat:rename-chat"(project: string, chatId: string, title: string, isMadeUp?: boolean): boolean;
  /** returns the id of the copy */
  "chat:fork-chat"(project: string, chatId: string, title: string): string | null;
  "chat:get-chat-messages"(project: string, chatId: string): ChatMessage[];
  "chat:save-chat-messages"(project: string, chatId: string, messages: ChatMessage[]): boolean;
  "chat:save-chat-messages-with-active-path"(
    project: string,
    chatId: string,
    messages: ChatMessage[],
    activeBranchPath: string[],
  ): boolean;
  "chat:append-message"(project: string, chatId: string, message: ChatMessage): void;
  "chat:save-chat-file"(project: string, chatId: string, fileName: string, content: string): boolean;
  "chat:clear-chat-history"(project: string, chatId: string): boolean;

  "chat:get-active-branch-path"(project: string, chatId: string): string[];
  /** computes a path without storing anything */
  "chat:build-active-branch-path"(
    project: string,
    chatId: string,
    selections: Record<string, string>,
  ): string[];
  "chat:save-branch-selections"(project: string, chatId: string, selections: Record<string, string>): boolean;
  "chat:get-branch-selections"(project: string, chatId: string): Record<string, string>;
  "chat:save-selected-paths"(project: string, chatId: string, paths: string[]): boolean;
  "chat:get-selected-paths"(project: string, chatId: string): string[];
  "chat:save-chat-file-diffs"(project: string, chatId: string, changes: FileDiffChanges): boolean;
  /** callers must check the answer, since the file may have come with the project */
  "chat:get-chat-file-diffs"(project: string, chatId: string): Record<string, unknown>;
  "chat:clear-chat-file-diffs"(project: string, chatId: string): boolean;
  /** the key is the chat id, or the chat id followed by "__test_plan" */
  "chat:save-approved-plan"(
    project: string,
    key: string,
    plan: ApprovedPlanRecord | ApprovedTestPlanRecord | null,
  ): boolean;
  /** callers must check the answer, since older plans have another form */
  "chat:get-approved-plan"(project: string, key: string): unknown;
  "chat:save-workflow-state"(
    project: string,
    chatId: string,
    messageId: string,
    state: PersistedWorkflowState | null,
  ): boolean;
  "chat:get-workflow-state"(
    project: string,
    chatId: string,
    messageId: string,
  ): PersistedWorkflowState | null;
  "chat:save-dag-state"(project: string, chatId: string, state: SavedDagState): boolean;
  "chat:get-dag-state"(project: string, chatId: string): SavedDagState | null;
  "chat:save-model-config"(project: string, chatId: string, config: ChatModelConfig): boolean;
  "chat:get-model-config"(project: string, chatId: string): ChatModelConfig | null;
  "chat:save-modes"(project: string, chatId: string, modes: ChatModes): boolean;
  "chat:get-modes"(project: string, chatId: string): ChatModes;
  "chat:save-tab-state"(project: string, state: Partial<SavedTabState>, mode?: WorkspaceMode): boolean;
  "chat:get-tab-state"(project: string, mode?: WorkspaceMode): Partial<SavedTabState> | null;
  /** merges into the stored record */
  "chat:save-ui-state"(project: string, chatId: string, state: ChatUiState): boolean;
  "chat:get-ui-state"(project: string, chatId: string): ChatUiState;
  "chat:save-save-state"(project: string, chatId: string, state: DecisionMaps): boolean;
  "chat:get-save-state"(project: string, chatId: string): DecisionMaps | null;
  "chat:save-chat-blocks"(project: string, chatId: string, blocks: unknown): boolean;
  "chat:get-chat-blocks"(project: string, chatId: string): Record<string, unknown>;
  "chat:clear-chat-blocks"(project: string, chatId: string): boolean;
}

/** A request to open a new chat with a prepared prompt. */
export interface StartNewChatRequest {
  /** the chat exists already; the host keeps its message under the id `sentAs` until it's sent */
  chatId?: string;
  sentAs?: string;
  title?: string;
  prompt?: string;
  autoSend?: boolean;
  sourceChatId?: string;
  sourceProjectDir?: string;
  closeCurrentTab?: boolean;
  /** a chat that an agent starts is allowed no more than the agent's own chat */
  permissionMode?: PermissionMode;
  paneId?: string;
  mainModelPreset?: ModelPreset | null;
  mode?: "agentic" | "manual";
  groupId?: string;
  ungrouped?: boolean;
}

export interface ChatEvents {
  "chat:start-new"(request: StartNewChatRequest): void;
}
