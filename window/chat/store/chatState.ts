import type { ApprovedPlan, ModelPreset, PermissionMode, RateLimitSnapshot } from "../../../contract";

export type { ApprovedPlan, PlanTask } from "../../../contract";

interface TransientRetryWait {
  attempt: number;
  maxAttempts: number;
  kind: string;
  retryIn: number;
  [field: string]: unknown;
}

/** What a chat knows besides its messages. */
export interface ChatSessionState {
  isGenerating: boolean;
  /** names the running turn towards the host */
  turnToken: string | null;
  hasError: boolean;
  lastErrorMessage: string | null;
  viewMode: "chat" | "diff" | "review";
  openedFileDiff: string | null;
  openedFileDiffToolCallId: string | null;
  openedMessageInDiffUI: string | null;
  /** the automatic file selection of a turn is running */
  autoSelectRunning: boolean;
  selectedPaths: string[];
  /** parent id to the child that is shown; a parent without an entry shows its newest child */
  branchSelections: Record<string, string>;
  mainModelPreset: ModelPreset | null;
  mergeModelPreset: ModelPreset | null;
  activeWorkflowRunId: string | null;
  activeWorkflowPhase: string | null;
  approvedPlan: ApprovedPlan | null;
  /** always `contextCompactingCount > 0` */
  contextCompacting: boolean;
  contextCompactingCount: number;
  /** an edit that the user has reviewed; its open question is answered once the chat is shown again */
  pendingAutoFinalize: { toolCallId: string; messageId: string } | null;
  rateLimitWait: RateLimitSnapshot | null;
  transientRetryWait: TransientRetryWait | null;
  liveLastRoundPromptTokens: number | null;
  lastApiPromptTokens: number | null;
  /** the user's text while its turn is being admitted */
  pendingUserTurn: { text: string } | null;

  /** ids from the root to the visible leaf */
  activeBranchPath?: string[];
  /** of the newest snapshot that was accepted or acknowledged */
  historyRevision?: number;
  permissionMode?: PermissionMode;
  /** its messages are here, or it has none */
  _messagesLoaded?: boolean;
  /** why they aren't, since the last load has failed */
  _loadFailure?: string;
  _permissionsLoaded?: boolean;
  /** a later restore must not overwrite the presets */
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
