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
  /** as the user typed it */
  userText: string;
  /** data URLs */
  images?: string[];
  fileAttachments?: FileAttachment[];
  /** "agentic" unless given; a manual turn is one prompt without tools */
  workflowMode?: WorkflowMode;
  /** a manual turn has no tools unless this is false */
  disableTools?: boolean;
  /** before a manual turn, the helper model selects files of the project */
  useAutoFileSelect?: boolean;
  appDescription?: string;
  /** the project folder; the chat's own unless given */
  currentPath?: string;
  benchmarkMode?: boolean;
  /** leaves task graphs out, whatever the settings say */
  disableDAGOrchestration?: boolean;
  /** counts only without a permission mode */
  fileEditingAllowed?: boolean;
  permissionMode?: PermissionMode;
  /** the part that a task graph's child plays */
  agentRole?: "discovery" | "implementation" | "revision" | (string & {});
  /** ends the system prompt of an agentic turn */
  systemPreamble?: string;
  /** all that a manual turn tells besides the messages, in place of the usual instructions and the project */
  systemPrompt?: string;
  /** taken before the call, so that messages keep their order */
  admission?: ChatTurnReservation;
  /** the ids under which the user sent it; the host keeps the message until it's in the chat */
  sentAs?: string[];
  /** the models chosen when the user sent the message */
  submittedModelState?: Partial<Pick<ChatSessionState, "mainModelPreset" | "mergeModelPreset">>;
  isHidden?: boolean;
  /** the message carries this tool call's result */
  toolResultForCallId?: string;
  /** no reminder of the memory goes with the text, and the chat isn't shortened for it */
  sendsTextAlone?: boolean;
  /** answers this message anew instead of adding one */
  parentUserMessageId?: string;
  /** what replaced replies wrote and the user hasn't taken back; by default all of it */
  filesLeft?: string[];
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
  | "sentAs"
>;
