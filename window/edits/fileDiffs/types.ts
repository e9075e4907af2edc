import type { AcceptedMap, DiffPart } from "../diffParts/diffParts";
import type { SearchReplaceError } from "../searchReplace/types";

/** Names one file edit of a reply. */
export interface FileDiffId {
  chatId: string;
  messageId: string;
  /** as the model or the tool gave it: relative to the project, or absolute */
  filepath: string;
  /** the tool call that made it; of an edit written in the reply's text an id of its own */
  toolCallId?: string;
}

export type FileDiffStatus = "streaming" | "merging" | "early-exit" | "error" | "save-conflict" | "done";

/** Stands for the description of an edit until it is written. */
export const EDIT_DESCRIPTION_PLACEHOLDER = "Generating description...";

export interface DiffMergeResults {
  diffPartsList?: DiffPart[];
  searchReplaceErrors?: SearchReplaceError[];
  /** why the change was made */
  changeExplanation?: string;
}

export interface FileDiff {
  diffId: FileDiffId;
  /** what the edit does */
  fileEditDescription: string;
  /** what was merged last; empty for the edit of a tool */
  rawSearchReplaceText: string;
  /** several blocks of a reply may edit one file: their texts by tool call id, in order */
  blocks?: Record<string, string>;
  /** the path that the model gave, where it meant another file */
  askedFilepath?: string;
  status: FileDiffStatus;
  /** nothing until it is known */
  isNewFile?: boolean;
  diffMergeResults?: DiffMergeResults;
  currState?: AcceptedMap;
}

export interface ChunkAction {
  type: "accept" | "reject" | "undo";
  filename: string;
  diffInteractiveIndex: number;
}
export interface FileAction {
  type: "accept" | "acceptRemaining" | "undo";
  filename: string;
}
export interface MessageAction {
  type: "accept" | "undo";
}

/** `toolCallId` names one of several edits of the same file. */
export type DiffAction =
  | { level: "chunkAction"; action: ChunkAction; toolCallId?: string }
  | { level: "fileAction"; action: FileAction; toolCallId?: string }
  | { level: "messageAction"; action: MessageAction };

/** The decisions on the files of a reply. */
export type DecisionMaps = Record<string, AcceptedMap>;

export interface ActionStackEntry {
  /** as they were before the action */
  returnState: DecisionMaps;
  actionToUndo: DiffAction;
}

export interface MessageDiffState {
  /** in order of first appearance */
  fileDiffs: FileDiff[];
  /** oldest first */
  _actionStack: ActionStackEntry[];
}

/** A chat's edits by message id, in the order in which the messages first made one. */
export type ChatDiffs = Map<string, MessageDiffState>;

export interface FileMergeRequest {
  textToMerge: string;
  fileEditDescription?: string;
  changeExplanation?: string;
}

export interface MergeContext {
  projectPath?: string | null;
  /** the files that the user chose as context; they tell which file a wrong path means */
  selectedPaths?: readonly string[];
}

export interface ToolCallDiffInput {
  oldContent: string;
  newContent: string;
  fileEditDescription?: string;
  changeExplanation?: string;
  isNewFile?: boolean;
}

/** The file edits that the replies of each open chat proposed, and what the user decided on them. */
export interface FileStateStore {
  _chatToDiffMap: Map<string, ChatDiffs>;
  _currentPath: string | null;
  /** Records are changed in place; this takes a new value after each change. */
  _version: number;
  _loadingChatIds: Set<string>;

  setCurrentPath(projectPath: string): void;
  /** Starts loading the chat's stored edits. */
  onSetActiveSession(chatId: string): void;
  /** Forgets the edits of closed chats and starts loading those of the open ones. */
  ensureFileDiffSync(openChatIds: ReadonlySet<string>, projectPath?: string | null): Promise<void>;

  getDiffStatesByChat(chatId: string): ChatDiffs | undefined;
  getDiffStateByMessage(chatId: string, messageId: string): MessageDiffState | undefined;
  /** Finds it by its path alone. */
  getDiffStateByFile(diffId: FileDiffId): FileDiff | undefined;

  /** A file block begins to arrive. */
  streamNewFileDiff(diffId: FileDiffId, block: { editDescription: string }): Promise<void>;
  /** Works out what a file block makes of the file. The file itself stays as it is. */
  mergeFileDiff(diffId: FileDiffId, request: FileMergeRequest, context: MergeContext): Promise<void>;
  /** A tool is about to change a file from one text to another. */
  setToolCallDiff(diffId: FileDiffId, input: ToolCallDiffInput): Promise<void>;
  /** A description that was written in the background; too late once the user has decided. */
  updateToolCallDiff(
    diffId: FileDiffId,
    update: { fileEditDescription?: string; changeExplanation?: string },
  ): Promise<void>;
  updateFileDiffState(diffId: FileDiffId, status: FileDiffStatus): void;

  /** The actions on one message follow one another, whoever calls them. */
  applyDiffChunkAction(action: ChunkAction, diffId: FileDiffId): Promise<void>;
  applyFileAction(action: FileAction, diffId: FileDiffId): Promise<void>;
  applyMessageAction(action: MessageAction, chatId: string, messageId: string): Promise<void>;
  undoLastAction(chatId: string, messageId: string): Promise<void>;
  /** once the decisions made so far are on disk and in the records */
  decisionsSaved(chatId: string, messageId: string): Promise<void>;
  clearMessageDiffs(chatId: string, messageId: string): Promise<void>;
}
