import type {
  ApprovedPlan,
  ApprovedPlanRecord,
  ApprovedTestPlanRecord,
  ChatMessage,
  ChatModelConfig,
  ConversationSnapshot,
  FileDiffChanges,
  ModelPreset,
  ModelProvider,
  PersistedWorkflowState,
  SavedDagState,
} from "../../../contract";
import type { KeyValidationStates } from "../../catalogue";
import type { ConversationMutation } from "../history/mutation";

export type OnCommitted = (snapshot: ConversationSnapshot) => void;

export interface WriteOptions {
  mutation?: ConversationMutation;
  onCommitted?: OnCommitted;
  /** stores the message at once instead of collecting it with other streamed updates */
  immediate?: boolean;
}

/** Stores a chat's messages. The writes of one chat run in the order of their calls. */
export interface MessageWrites {
  /** for streamed updates; without `immediate`, they are collected, and the promise resolves at once */
  upsertMessageForPath(
    projectPath: string,
    chatId: string,
    message: ChatMessage,
    options?: WriteOptions,
  ): Promise<void>;
  saveMessagesForPath(
    projectPath: string,
    chatId: string,
    messages: ChatMessage[],
    options?: WriteOptions,
  ): Promise<void>;
  saveActiveBranchPathForPath(
    projectPath: string,
    chatId: string,
    messages: ChatMessage[],
    activeBranchPath: string[],
    options?: WriteOptions,
  ): Promise<boolean>;
  applyConversationMutationForPath(
    projectPath: string,
    chatId: string,
    mutation: ConversationMutation,
  ): Promise<ConversationSnapshot>;
  /** waits until everything is stored, and rejects once if a collected write failed */
  flushSessionWrites(chatId: string): Promise<void>;
  loadMessagesForPath(projectPath: string, chatId: string): Promise<ChatMessage[]>;
  /** call this when the host has created a chat that existed only in this window */
  adoptMaterializedChatForPath(projectPath: string, chatId: string): Promise<void>;
}

/** Stores a chat's other data. Each save returns whether the data was stored. */
export interface SideRecords {
  loadSelectedPathsForPath(projectPath: string, chatId: string): Promise<string[]>;
  saveSelectedPathsForPath(projectPath: string, chatId: string, paths: string[]): Promise<boolean>;
  loadFileDiffsForPath(projectPath: string, chatId: string): Promise<Record<string, unknown>>;
  saveFileDiffsForPath(projectPath: string, chatId: string, diffs: FileDiffChanges): Promise<boolean>;
  loadBranchSelectionsForPath(projectPath: string, chatId: string): Promise<Record<string, string>>;
  saveBranchSelectionsForPath(
    projectPath: string,
    chatId: string,
    selections: Record<string, string>,
  ): Promise<boolean>;
  loadActiveBranchPathForPath(projectPath: string, chatId: string): Promise<string[]>;
  buildActiveBranchPathForPath(
    projectPath: string,
    chatId: string,
    selections: Record<string, string>,
  ): Promise<string[]>;
  loadApprovedPlanForPath(projectPath: string, chatId: string): Promise<ApprovedPlanRecord | null>;
  saveApprovedPlanForPath(
    projectPath: string,
    chatId: string,
    plan: ApprovedPlan | null,
    metadata?: Record<string, unknown>,
  ): Promise<boolean>;
  loadApprovedTestPlanForPath(projectPath: string, chatId: string): Promise<ApprovedTestPlanRecord | null>;
  loadWorkflowStateForPath(
    projectPath: string,
    chatId: string,
    messageId: string,
  ): Promise<PersistedWorkflowState | null>;
  saveWorkflowStateForPath(
    projectPath: string,
    chatId: string,
    messageId: string,
    state: PersistedWorkflowState | null,
  ): Promise<boolean>;
  loadDAGStateForPath(projectPath: string, chatId: string): Promise<SavedDagState | null>;
  saveDAGStateForPath(projectPath: string, chatId: string, state: SavedDagState): Promise<boolean>;
}

export interface ModelConfigs {
  saveModelConfigForPath(projectPath: string, chatId: string, config: ChatModelConfig): Promise<boolean>;
  saveModelPresetsToConfigForPath(
    projectPath: string,
    chatId: string,
    preset: ModelPreset | null,
  ): Promise<boolean>;
  loadModelPresetsFromConfigForPath(
    projectPath: string,
    chatId: string,
    providers: ModelProvider[],
    validationStatuses: KeyValidationStates,
  ): Promise<{ main: ModelPreset | null; merge: ModelPreset | null }>;
}
