import type { FileAttachment, FileMentionContext, McpResourceMention } from "../../../contract";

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

/** What the user is writing in one chat. */
export interface PromptInput {
  text: string;
  /** data URLs */
  images: string[];
  attachments: FileAttachment[];
  workflowMode: WorkflowMode;
  studioMode: StudioMode;
  studioModePicked: boolean;
  /** the editor's state with its pills, serialised */
  editorStateJSON: string | null;
  fileMentionContexts: FileMentionContext[];
  mcpResourceMentions: McpResourceMention[];
  terminalCaptures: TerminalCapture[];
  /** a suggestion that the user picked */
  pendingShortcut: { kind: string; prompt: string } | null;
}

export interface PromptInputStore {
  currentPath: string | null;
  /** of the active chat */
  promptInput: PromptInput;
  _activeSessionId: string | null;
  _inputsBySession: Map<string, PromptInput>;
  /** the composer takes the focus when it changes */
  _focusRevision: number;
  /** the composer reloads its input when it changes */
  _handoffRevision: number;
  /** the composer sends when it changes */
  _submitRevision: number;
  _submitTarget: string | null;
  _submitTargetAt: number;

  getActiveSessionId(): string | null;
  setActiveSession(sessionId: string): void;
  resetToIdle(): void;
  setCurrentPath(path: string | null): void;
  getInput(sessionId: string): PromptInput;
  hasInput(sessionId: string): boolean;
  setInput(sessionId: string, patch: Partial<PromptInput>): void;
  setText(text: string): void;
  setPendingShortcut(shortcut: PromptInput["pendingShortcut"]): void;
  addImage(image: string): void;
  removeImageAt(index: number): void;
  clearImages(): void;
  setImages(images: readonly string[]): void;
  setAttachments(attachments: readonly FileAttachment[]): void;
  setWorkflowMode(mode: WorkflowMode): void;
  cycleWorkflowMode(): void;
  setStudioMode(mode: StudioMode): void;
  presetStudioMode(sessionId: string, mode: StudioMode, projectPath?: string): void;
  clearStudioMode(sessionId: string, projectPath?: string): void;
  persistEditorState(sessionId: string, editorState: string | null, text: string): void;
  persistFileMentionContexts(sessionId: string, contexts: FileMentionContext[]): void;
  persistMcpResourceMentions(sessionId: string, mentions: McpResourceMention[]): void;
  persistTerminalCaptures(sessionId: string, captures: TerminalCapture[]): void;
  appendCodeRefToSession(sessionId: string, reference: string): void;
  announceHandoff(): void;
  requestFocus(): void;
  requestSubmit(sessionId?: string): void;
}
