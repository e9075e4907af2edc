import type {
  FileAttachment,
  FileMentionContext,
  McpResourceMention,
  WorkspaceMode,
} from "../../../contract";

/** Terminal output handed to the composer. */
export interface TerminalCapture {
  captureId: string;
  label: string;
  commandLine: string;
  text: string;
  shell?: string;
  truncated?: boolean;
  lineCount?: number;
  [field: string]: unknown;
}

export type WorkflowMode = "agentic" | "manual";
/** "chat" answers in the conversation, "coworker" builds the file for the user */
export type StudioMode = "chat" | "coworker";

/** What the user is writing in one chat. Its lists are never changed in place. */
export interface PromptInput {
  text: string;
  /** data URLs */
  images: string[];
  attachments: FileAttachment[];
  workflowMode: WorkflowMode;
  studioMode: StudioMode;
  studioModePicked: boolean;
  /** where the chat lives since its first turn, whatever a window shows now */
  workspaceMode: WorkspaceMode | null;
  /** the editor's state with its pills, serialised */
  editorStateJSON: string | null;
  fileMentionContexts: FileMentionContext[];
  mcpResourceMentions: McpResourceMention[];
  terminalCaptures: TerminalCapture[];
  /** a suggestion that the user picked */
  pendingShortcut: { kind: string; prompt: string } | null;
}

/** What a chat's next turn is run with, whoever begins it. */
export type TurnModes = Pick<PromptInput, "workflowMode" | "studioMode" | "workspaceMode">;

/** What of it makes up the message itself. */
export type ComposerDraft = Pick<
  PromptInput,
  "text" | "images" | "attachments" | "fileMentionContexts" | "mcpResourceMentions" | "terminalCaptures"
>;

/** One that comes back into the composer, with the ids under which it was sent. */
export type SentDraft = ComposerDraft & { ids?: string[] };

export const DEFAULT_STUDIO_MODE: StudioMode = "chat";

export const normalizeStudioMode = (value: unknown): StudioMode =>
  value === "chat" || value === "coworker" ? value : DEFAULT_STUDIO_MODE;

export const isWorkflowMode = (value: unknown): value is WorkflowMode =>
  value === "agentic" || value === "manual";

/** The studio knows no manual mode. */
export const effectiveWorkflowMode = (mode: WorkflowMode, workspaceMode: WorkspaceMode): WorkflowMode =>
  workspaceMode === "studio" ? "agentic" : mode;

function readDefaultWorkflowMode(): WorkflowMode {
  try {
    const stored = localStorage.getItem("workflowMode");
    return isWorkflowMode(stored) ? stored : "agentic";
  } catch {
    return "agentic";
  }
}

export const DEFAULT_INPUT: Readonly<PromptInput> = {
  text: "",
  images: [],
  attachments: [],
  workflowMode: readDefaultWorkflowMode(),
  studioMode: DEFAULT_STUDIO_MODE,
  studioModePicked: false,
  workspaceMode: null,
  editorStateJSON: null,
  fileMentionContexts: [],
  mcpResourceMentions: [],
  terminalCaptures: [],
  pendingShortcut: null,
};

export const createPromptInput = (): PromptInput => ({ ...DEFAULT_INPUT });
