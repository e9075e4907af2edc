import type { FileAttachment, ModelPreset, PermissionMode } from "../../../contract";

export type AgentResult<Data = unknown> =
  | { status: "completed"; data: Data }
  /** the turn is over and the agent waits for the user */
  | { status: "needs_input"; userPrompt: string }
  | { status: "failed"; error: string };

/** The settings that shape a system prompt. */
interface PromptSettings {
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
  /** as the model reads it */
  userMessage?: string;
  /** the agent goes on by itself, without a message of the user */
  isAutoContinuation?: boolean;
}

/** What every call of an agent receives. */
export interface AgentContext {
  sessionId: string;
  projectPath: string;
  /** the contents of the files that the user has selected, ready for the prompt */
  selectedFileContents?: string;
  benchmarkMode?: boolean;
  /** whatever the settings say */
  disableDAGOrchestration?: boolean;
  modelPresets: { small: ModelPreset | null; large: ModelPreset | null; custom: ModelPreset | null };
  additionalContext: TurnContext;
  settings?: PromptSettings;
  /** the reply that the agent writes */
  assistantMessageId?: string;
  /** the message that it answers */
  parentUserMessageId?: string;
  /** data URLs */
  images?: string[];
  fileAttachments?: FileAttachment[];
}
