import type {
  CacheMetrics,
  ChatMessage,
  FileAttachment,
  ModelPreset,
  PermissionMode,
} from "../../../contract";

/** What an agent's call of a model cost and said. */
export interface AgentArtifacts {
  requestId?: string;
  /** the reply that the agent wrote */
  messageId?: string;
  cost?: number;
  prompt_tokens?: number;
  completion_tokens?: number;
  tokens_per_second?: number;
  rawText?: string;
  reasoning?: string;
  cacheMetrics?: CacheMetrics;
}

export type AgentResult<Data = unknown> =
  | { status: "completed"; data: Data; artifacts?: AgentArtifacts }
  /** the turn is over and the agent waits for the user */
  | { status: "needs_input"; userPrompt: string; artifacts?: AgentArtifacts }
  | { status: "failed"; error: string; artifacts?: AgentArtifacts };

/** The settings that shape a system prompt. */
export interface PromptSettings {
  enableGitHubIssueCreation?: boolean;
  enableDAGOrchestration?: boolean;
  autoCommitEnabled?: boolean;
}

/** What belongs to one turn only. */
export interface TurnContext {
  fileTree?: string;
  projectDescription?: string;
  /** the token of the admitted turn */
  preparationToken?: string;
  fileEditingAllowed?: boolean;
  permissionMode?: PermissionMode;
  /** the turn belongs to the studio */
  studioBrief?: boolean;
  agentRole?: string;
  systemPreamble?: string;
  /** news of background tasks, one text each */
  pendingNotificationXml?: string[];
  userMessage?: string;
  resumeImages?: string[];
  isAutoContinuation?: boolean;
}

/** What every call of an agent receives. */
export interface AgentContext {
  sessionId: string;
  projectPath: string;
  chatHistory: ChatMessage[];
  selectedFiles: string[];
  selectedFileContents?: string;
  benchmarkMode?: boolean;
  modelPresets: { small: ModelPreset | null; large: ModelPreset | null; custom: ModelPreset | null };
  additionalContext: TurnContext;
  settings?: PromptSettings;
  /** the reply that the agent writes */
  assistantMessageId?: string;
  parentUserMessageId?: string;
  fileAttachments?: FileAttachment[];
}

/** One object for all chats: whatever it remembers, it keeps by chat. */
export interface Agent<Input = never, Data = unknown> {
  readonly name: string;
  run(input: Input, context: AgentContext): Promise<AgentResult<Data>>;
  resume(userInput: string, context: AgentContext): Promise<AgentResult<Data>>;
  canResume(chatId: string): boolean;
}
