import {
  type FileAttachment,
  type FileMentionContext,
  isRecord,
  type McpResourceMention,
  type WorkspaceMode,
} from "../../../contract";

/** Output of a terminal that the user added to the message. */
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
/** "chat" answers in the conversation, "coworker" creates files for the user */
export type StudioMode = "chat" | "coworker";

/** The user's input in one chat. Its lists are never changed in place. */
export interface PromptInput {
  text: string;
  /** data URLs of attached images */
  images: string[];
  attachments: FileAttachment[];
  workflowMode: WorkflowMode;
  studioMode: StudioMode;
  studioModePicked: boolean;
  /** whether the chat began in the code workspace or in the studio; the window may show the other one now */
  workspaceMode: WorkspaceMode | null;
  /** the editor's state as JSON, including mentions */
  editorStateJSON: string | null;
  fileMentionContexts: FileMentionContext[];
  mcpResourceMentions: McpResourceMention[];
  terminalCaptures: TerminalCapture[];
  /** a suggestion that the user selected */
  pendingShortcut: { kind: string; prompt: string } | null;
}

/** The modes that a chat's next turn uses. */
export type TurnModes = Pick<PromptInput, "workflowMode" | "studioMode" | "workspaceMode">;

/** The part of the input that belongs to the message itself. */
export type ComposerDraft = Pick<
  PromptInput,
  | "text"
  | "editorStateJSON"
  | "images"
  | "attachments"
  | "fileMentionContexts"
  | "mcpResourceMentions"
  | "terminalCaptures"
>;

export const EMPTY_DRAFT: Readonly<ComposerDraft> = {
  text: "",
  editorStateJSON: null,
  images: [],
  attachments: [],
  fileMentionContexts: [],
  mcpResourceMentions: [],
  terminalCaptures: [],
};
const LISTS = [
  "images",
  "attachments",
  "fileMentionContexts",
  "mcpResourceMentions",
  "terminalCaptures",
] as const satisfies (keyof ComposerDraft)[];

export const draftOf = (input: ComposerDraft): ComposerDraft => {
  const fields = Object.keys(EMPTY_DRAFT) as (keyof ComposerDraft)[];
  const draft = Object.fromEntries(fields.map((field) => [field, input[field]])) as unknown as ComposerDraft;
  // The draft needs no copy of a file that is already stored in the chat's folder.
  const attachments = input.attachments.map(({ dataUrl, ...file }) =>
    file.mediaRef ? file : { ...file, dataUrl },
  );
  return { ...draft, attachments };
};

export const isEmptyDraft = (draft: ComposerDraft): boolean =>
  !draft.text.trim() && LISTS.every((list) => draft[list].length === 0);

/** Reads a stored draft, possibly from another version. Fields of the wrong type are treated as missing. */
export function soundDraft(stored: unknown): ComposerDraft {
  const fields = isRecord(stored) ? stored : {};
  const { text, editorStateJSON } = fields;
  const lists = LISTS.map((list) => [list, Array.isArray(fields[list]) ? fields[list] : []]);
  return {
    ...EMPTY_DRAFT,
    ...Object.fromEntries(lists),
    ...(typeof text === "string" && { text }),
    ...(typeof editorStateJSON === "string" && { editorStateJSON }),
  };
}

export function joinDrafts(drafts: readonly ComposerDraft[]): ComposerDraft {
  const [first = EMPTY_DRAFT, ...others] = drafts.filter((draft) => !isEmptyDraft(draft));
  if (others.length === 0) return first;
  const all = [first, ...others];
  return {
    ...EMPTY_DRAFT,
    ...Object.fromEntries(LISTS.map((list) => [list, all.flatMap((draft) => draft[list] as unknown[])])),
    text: all.flatMap(({ text }) => (text.trim() ? text : [])).join("\n"),
  };
}

export const DEFAULT_STUDIO_MODE: StudioMode = "chat";

export const normalizeStudioMode = (value: unknown): StudioMode =>
  value === "chat" || value === "coworker" ? value : DEFAULT_STUDIO_MODE;

export const isWorkflowMode = (value: unknown): value is WorkflowMode =>
  value === "agentic" || value === "manual";

/** The studio has no manual mode. */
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

const DEFAULT_INPUT: Readonly<PromptInput> = {
  ...EMPTY_DRAFT,
  workflowMode: readDefaultWorkflowMode(),
  studioMode: DEFAULT_STUDIO_MODE,
  studioModePicked: false,
  workspaceMode: null,
  pendingShortcut: null,
};

export const createPromptInput = (): PromptInput => ({ ...DEFAULT_INPUT });
