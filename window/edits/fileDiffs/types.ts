import type {
  ChunkAction,
  FileAction,
  FileDiff,
  FileDiffId,
  FileDiffStatus,
  MessageAction,
  MessageDiffState,
} from "../../../contract";
import type { ChangedLines } from "../diffParts/omittedLines";

export type {
  ActionStackEntry,
  ChunkAction,
  DecisionMaps,
  DiffAction,
  DiffMergeResults,
  FileAction,
  FileDiff,
  FileDiffId,
  FileDiffStatus,
  MessageAction,
  MessageDiffState,
} from "../../../contract";

/** Stands for the description of an edit until it is written. */
export const EDIT_DESCRIPTION_PLACEHOLDER = "Generating description...";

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
  changed: ChangedLines;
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
}
