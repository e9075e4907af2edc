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

/** Shown until an edit's description is written. */
export const EDIT_DESCRIPTION_PLACEHOLDER = "Generating description...";

/** A chat's edits by message id, in the order of each message's first edit. */
export type ChatDiffs = Map<string, MessageDiffState>;

export interface FileMergeRequest {
  textToMerge: string;
  fileEditDescription?: string;
  changeExplanation?: string;
}

export interface MergeContext {
  projectPath?: string | null;
  /** the files that the user chose as context; they help to find the file that a wrong path means */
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
  /** Increases whenever an edit changes. Views need this, since the edits' objects are changed in place. */
  _version: number;
  _loadingChatIds: Set<string>;

  setCurrentPath(projectPath: string): void;
  /** Starts loading the chat's stored edits. */
  onSetActiveSession(chatId: string): void;
  /** Forgets the edits of closed chats and starts loading those of newly opened ones. */
  ensureFileDiffSync(openChatIds: ReadonlySet<string>, projectPath?: string | null): Promise<void>;

  getDiffStatesByChat(chatId: string): ChatDiffs | undefined;
  getDiffStateByMessage(chatId: string, messageId: string): MessageDiffState | undefined;
  /** Finds an edit by its path alone. */
  getDiffStateByFile(diffId: FileDiffId): FileDiff | undefined;

  /** Adds an edit when its file block begins to arrive. */
  streamNewFileDiff(diffId: FileDiffId, block: { editDescription: string }): Promise<void>;
  /** Computes what a file block changes in the file. The file itself isn't written. */
  mergeFileDiff(diffId: FileDiffId, request: FileMergeRequest, context: MergeContext): Promise<void>;
  /** Records an edit that a tool is about to make. */
  setToolCallDiff(diffId: FileDiffId, input: ToolCallDiffInput): Promise<void>;
  /** Sets a description that was written in the background, unless the user has already decided on the edit. */
  updateToolCallDiff(
    diffId: FileDiffId,
    update: { fileEditDescription?: string; changeExplanation?: string },
  ): Promise<void>;
  updateFileDiffState(diffId: FileDiffId, status: FileDiffStatus): void;

  /** The actions on one message run one after another. */
  applyDiffChunkAction(action: ChunkAction, diffId: FileDiffId): Promise<void>;
  applyFileAction(action: FileAction, diffId: FileDiffId): Promise<void>;
  applyMessageAction(action: MessageAction, chatId: string, messageId: string): Promise<void>;
  undoLastAction(chatId: string, messageId: string): Promise<void>;
  /** resolves once the decisions made so far are written to the files and recorded */
  decisionsSaved(chatId: string, messageId: string): Promise<void>;
}
