import type {
  ApprovedPlan,
  ModelPreset,
  PermissionMode,
  RateLimitSnapshot,
  TransientRetry,
} from "../../../contract";

export type { ApprovedPlan, PlanTask } from "../../../contract";

/** A chat's state, without its messages. */
export interface ChatSessionState {
  isGenerating: boolean;
  /** identifies the running turn to the host */
  turnToken: string | null;
  hasError: boolean;
  lastErrorMessage: string | null;
  viewMode: "chat" | "diff" | "review";
  openedFileDiff: string | null;
  openedFileDiffToolCallId: string | null;
  openedMessageInDiffUI: string | null;
  autoSelectRunning: boolean;
  selectedPaths: string[];
  /** the id of the shown child for each parent's id; without an entry, the newest child is shown */
  branchSelections: Record<string, string>;
  mainModelPreset: ModelPreset | null;
  mergeModelPreset: ModelPreset | null;
  activeWorkflowRunId: string | null;
  activeWorkflowPhase: string | null;
  approvedPlan: ApprovedPlan | null;
  /** always equals `contextCompactingCount > 0` */
  contextCompacting: boolean;
  contextCompactingCount: number;
  /** an edit that the user has reviewed; its open question is answered when the chat is shown again */
  pendingAutoFinalize: { toolCallId: string; messageId: string } | null;
  rateLimitWait: RateLimitSnapshot | null;
  transientRetryWait: Omit<TransientRetry, "retryInMs"> | null;
  liveLastRoundPromptTokens: number | null;
  lastApiPromptTokens: number | null;
  /** the user's text until the host has admitted its turn */
  pendingUserTurn: { text: string } | null;

  /** the ids from the root to the last shown message */
  activeBranchPath?: string[];
  /** the revision of the host's newest known snapshot */
  historyRevision?: number;
  permissionMode?: PermissionMode;
  /** true once the messages are loaded, even if there are none */
  _messagesLoaded?: boolean;
  /** the error of the last attempt to load the messages */
  _loadFailure?: string;
  _permissionsLoaded?: boolean;
  /** if true, restoring the chat must not overwrite the models */
  _modelPresetsRestoredOrUserSelected?: boolean;
  _modelLoadAttempted?: boolean;
}

export const DEFAULT_CHAT_STATE: Readonly<ChatSessionState> = {
  isGenerating: false,
  turnToken: null,
  hasError: false,
  lastErrorMessage: null,
  viewMode: "chat",
  openedFileDiff: null,
  openedFileDiffToolCallId: null,
  openedMessageInDiffUI: null,
  autoSelectRunning: false,
  selectedPaths: [],
  branchSelections: {},
  mainModelPreset: null,
  mergeModelPreset: null,
  activeWorkflowRunId: null,
  activeWorkflowPhase: null,
  approvedPlan: null,
  contextCompacting: false,
  contextCompactingCount: 0,
  pendingAutoFinalize: null,
  rateLimitWait: null,
  transientRetryWait: null,
  liveLastRoundPromptTokens: null,
  lastApiPromptTokens: null,
  pendingUserTurn: null,
};

export const createChatState = (): ChatSessionState => structuredClone(DEFAULT_CHAT_STATE);
