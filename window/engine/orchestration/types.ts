import type {
  ConversationSnapshot,
  FileAttachment,
  FileMentionContext,
  McpResourceMention,
  PermissionMode,
} from "../../../contract";
import type { ChatSessionState, WorkflowMode } from "../../chat";
import type { WorkflowEventName, WorkflowEvents } from "../workflow/events";

/** A skill that the message names with "/name", as the model reads it. */
export interface InlineSkillActivation {
  name: string;
  version?: string;
  wrappedBlock: string;
}

/** A place in the chat's queue that the caller took when the user sent the message. */
export interface TurnAdmission {
  readonly token: string;
  readonly isClaimed: boolean;
  readonly snapshot: Promise<ConversationSnapshot>;
  claim(): { token: string; snapshot: Promise<ConversationSnapshot> };
}

export interface UserTurnRequest {
  sessionId: string;
  /** as the user typed it */
  userText: string;
  /** data URLs */
  images?: string[];
  fileAttachments?: FileAttachment[];
  /** "agentic" unless given; a manual turn is one prompt without tools */
  workflowMode?: WorkflowMode;
  appDescription?: string;
  /** the project folder; the chat's own unless given */
  currentPath?: string;
  benchmarkMode?: boolean;
  /** leaves task graphs out, whatever the settings say */
  disableDAGOrchestration?: boolean;
  fileEditingAllowed?: boolean;
  permissionMode?: PermissionMode;
  /** the part that a task graph's child plays */
  agentRole?: "discovery" | "implementation" | "revision" | (string & {});
  /** ends the system prompt */
  systemPreamble?: string;
  /** taken before the call, so that messages keep their order */
  admission?: TurnAdmission;
  /** the models chosen when the user sent the message */
  submittedModelState?: Partial<Pick<ChatSessionState, "mainModelPreset" | "mergeModelPreset">>;
  isHidden?: boolean;
  /** the message carries this tool call's result */
  toolResultForCallId?: string;
  /** answers this message anew instead of adding one */
  parentUserMessageId?: string;
  /** the given text wins over the stored one when a message is answered anew */
  userTextIsAuthoritative?: boolean;
  /** what the model reads in place of `userText` */
  llmTextOverride?: string;
  mcpResourceContext?: McpResourceMention[];
  fileMentionContext?: FileMentionContext[];
  /** the chat's stored state isn't read before the turn */
  skipChatStateRestore?: boolean;
  /** in place of the files selected in the chat */
  selectedPathsOverride?: string[];
  inlineSkillActivations?: InlineSkillActivation[];
}

export type ContinueOptions = Pick<
  UserTurnRequest,
  | "images"
  | "fileAttachments"
  | "permissionMode"
  | "llmTextOverride"
  | "inlineSkillActivations"
  | "isHidden"
  | "admission"
>;

/** The one way into a chat's turns. */
export interface OrchestrationService {
  /**
   * Runs a turn from the user's wish to its end, and answers the run's id. Rejects when the turn could
   * not begin; a turn that fails later tells so in the chat and in the events.
   */
  handleUserMessage(request: UserTurnRequest): Promise<string>;
  /** Gives a paused run the user's next message, and waits until it pauses or ends. */
  continueWorkflow(runId: string, text: string, options?: ContinueOptions): Promise<void>;

  /** Part of stopping a chat: false when no turn of it is being prepared. */
  requestStopOfPreparingTurn(chatId: string): boolean;
  /** Marks the run as cancelled at once and ends its turn; `cancelWorkflow` must follow. */
  cancelWorkflowSync(runId: string): boolean;
  /** Records the run as paused, so that the next message takes it up again, and forgets it. */
  cancelWorkflow(runId: string): Promise<void>;
  /**
   * Answers whether the chat was stopped since this call. Whoever tries a second way after a failure asks
   * first, or a stopped message is sent all the same.
   */
  watchForStop(chatId: string): () => boolean;

  /** Takes effect in the running turn, if there is one. */
  updatePermissionModeForSession(chatId: string, mode: PermissionMode): void;
  /** Tells an idle chat what its background tasks have to say; answers how many notifications it took. */
  autoResumeFromNotifications(chatId: string): Promise<number>;
  /** Sends a task graph's question into its chat; false when the chat is busy. */
  kickDagResolution(chatId: string, text: string, modelText: string): Promise<boolean>;

  /** It may name a run that has ended: ask the engine's `getWorkflow` before using it. */
  getActiveWorkflowId(chatId: string): string | null;
  hasActiveWorkflow(chatId: string): boolean;
  getWorkflowSessionId(runId: string): string | null;
  getWorkflowMode(runId: string): WorkflowMode | null;
  /** the size of the chat's next prompt, or 0 when it wasn't measured lately */
  estimateContextTokens(chatId: string): number;

  on<Name extends WorkflowEventName>(event: Name, listener: (payload: WorkflowEvents[Name]) => void): void;
  off<Name extends WorkflowEventName>(event: Name, listener: (payload: WorkflowEvents[Name]) => void): void;
}
