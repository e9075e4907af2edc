import type {
  FileAttachment,
  FileMentionContext,
  McpResourceMention,
  PermissionMode,
} from "../../../contract";
import type { ChatSessionState, WorkflowMode } from "../../chat";
import type { ChatTurnReservation, InlineSkillActivation } from "../../context";

export interface UserTurnRequest {
  sessionId: string;
  /** the text as the user typed it */
  userText: string;
  /** data URLs of attached images */
  images?: string[];
  fileAttachments?: FileAttachment[];
  /** "agentic" by default; "manual" means a single prompt */
  workflowMode?: WorkflowMode;
  /** a manual turn has tools only if this is false */
  disableTools?: boolean;
  /** whether the helper model selects files of the project before a manual turn */
  useAutoFileSelect?: boolean;
  appDescription?: string;
  /** the project folder, by default the chat's own */
  currentPath?: string;
  benchmarkMode?: boolean;
  /** turns task graphs off, whatever the settings say */
  disableDAGOrchestration?: boolean;
  /** used only if there is no `permissionMode` */
  fileEditingAllowed?: boolean;
  permissionMode?: PermissionMode;
  /** the agent's role in a task graph */
  agentRole?: "discovery" | "implementation" | "revision" | (string & {});
  /** added to the end of an agentic turn's system prompt */
  systemPreamble?: string;
  /** a manual turn's system prompt, in place of the usual instructions and project details */
  systemPrompt?: string;
  /** the message's place in the chat's queue, reserved before this call to keep the order of messages */
  admission?: ChatTurnReservation;
  /** the ids under which the host keeps the message until it's in the chat */
  sentAs?: string[];
  /** the models that were selected when the user sent the message */
  submittedModelState?: Partial<Pick<ChatSessionState, "mainModelPreset" | "mergeModelPreset">>;
  isHidden?: boolean;
  /** the id of the tool call whose result the message carries */
  toolResultForCallId?: string;
  /** sends the text without reminders, and doesn't shorten the chat before */
  sendsTextAlone?: boolean;
  /** the id of an existing message to answer again, in place of adding a new one */
  parentUserMessageId?: string;
  /** files that the replaced replies changed and the user hasn't reverted; by default all of them */
  filesLeft?: string[];
  /** versions of documents with the user's own changes, which were taken back with those of the replaced reply */
  keptVersions?: string[];
  /** when a message is answered again, whether `userText` replaces its stored text */
  userTextIsAuthoritative?: boolean;
  /** the text that the model reads in place of `userText` */
  llmTextOverride?: string;
  mcpResourceContext?: McpResourceMention[];
  fileMentionContext?: FileMentionContext[];
  /** skips reading the chat's stored state before the turn */
  skipChatStateRestore?: boolean;
  /** file paths to use in place of the files selected in the chat */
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
  | "sentAs"
>;
