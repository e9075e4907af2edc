import type { FileAttachment, ModelPreset, PermissionMode } from "../../../contract";

export type AgentResult<Data = unknown> =
  | { status: "completed"; data: Data }
  /** the turn is over and the agent waits for the user */
  | { status: "needs_input"; userPrompt: string }
  | { status: "failed"; error: string };

interface PromptSettings {
  enableGitHubIssueCreation?: boolean;
  enableDAGOrchestration?: boolean;
  autoCommitEnabled?: boolean;
}

/** Values that belong to a single turn. */
export interface TurnContext {
  projectDescription?: string;
  /** identifies the turn to the host */
  preparationToken?: string;
  fileEditingAllowed?: boolean;
  permissionMode?: PermissionMode;
  /** whether the turn belongs to the studio */
  studioBrief?: boolean;
  agentRole?: string;
  systemPreamble?: string;
  /** the user's message as the model reads it */
  userMessage?: string;
  /** whether the agent continues by itself, without a user's message */
  isAutoContinuation?: boolean;
}

/** What every agent receives when it runs. */
export interface AgentContext {
  sessionId: string;
  projectPath: string;
  /** the contents of the files that the user has selected, formatted for the prompt */
  selectedFileContents?: string;
  benchmarkMode?: boolean;
  /** turns task graphs off, whatever the settings say */
  disableDAGOrchestration?: boolean;
  modelPresets: { small: ModelPreset | null; large: ModelPreset | null; custom: ModelPreset | null };
  additionalContext: TurnContext;
  settings?: PromptSettings;
  /** the id of the reply that the agent writes */
  assistantMessageId?: string;
  /** the id of the message that the reply answers */
  parentUserMessageId?: string;
  /** data URLs of attached images */
  images?: string[];
  fileAttachments?: FileAttachment[];
}
