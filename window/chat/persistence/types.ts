import type {
  ApprovedPlan,
  ApprovedPlanRecord,
  ApprovedTestPlanRecord,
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

/** A change of a chat's messages, and a function that is called once it's stored. */
export interface StoredChange {
  mutation: ConversationMutation;
  onCommitted?: OnCommitted;
}

/** Stores a chat's messages. The writes of one chat run in the order of their calls. */
export interface MessageWrites {
  /** collects the updates of a streamed reply; the promise resolves at once */
  upsertMessageForPath(projectPath: string, chatId: string, change: StoredChange): Promise<void>;
  /** stores the change at once, after the updates that were collected before it */
  saveMessagesForPath(projectPath: string, chatId: string, change: StoredChange): Promise<void>;
  /**
   * Waits until all writes of the chat have ended. Rejects if a collected update couldn't be stored. Each failure is
   * reported to one call only, so the next call resolves again.
   */
  flushSessionWrites(chatId: string): Promise<void>;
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
