/**
 * Snapshots of the files that a chat changed, so that every change can be reviewed and reverted. A chat's list of them
 * has one row for each file.
 */

import type { AcceptedMap } from "./fileDiffs";
import type { DecidedFiles } from "./mergeFileDiffs";

export interface ReviewSnapshotEntry {
  filePath: string;
  /** stays when the project's folder is renamed */
  snapshotId: string;
  /** when the chat made the first of these changes */
  begunAt: number;
  /** when the chat last changed the file */
  changedAt: number;
  baselineContent: string;
  baselineExisted: boolean;
  /** the file's text before the user's first decision, or its present text if there is none; null without a file */
  currentContent: string | null;
  /** in bytes; only set if the review can't show the file's content, because it's large or no text */
  size?: number;
  /** decisions on the changes between the two texts; the file already follows them */
  decisions: AcceptedMap;
  /** identifies the two texts that are compared; decisions hold only for these */
  version: string;
  /** how many changed lines the user hasn't accepted yet */
  added: number;
  removed: number;
  completed: boolean;
  /**
   * Set if a command of the chat has moved or renamed the file: its path before and now. If it's unchanged and was moved
   * with its folder, these are the folder's paths.
   */
  moved?: { from: string; to: string };
}

export interface ReviewStats {
  rows: number;
  visible: number;
  pendingVisible: number;
  totalAdded: number;
  totalRemoved: number;
}

/** The id for the review of a chat's last reply, used in place of the chat's id. */
export const lastReplyOf = (chatId: string): string => `${chatId}.reply`;

interface ChatFiles {
  chatId: string;
  projectDir?: string;
}
interface ChatFile extends ChatFiles {
  filePath: string;
}

/** The data that restores a deleted snapshot row. */
export interface DeletedSnapshotRow {
  baselineContent: string;
  baselineExisted: boolean;
  createdAt: number;
  snapshotId: string;
}

/** A file's text after the user's decisions. */
export interface ReviewedText {
  filePath: string;
  /** if left out, the text follows from the decisions; undecided changes stay in it */
  content?: string;
  decisions?: AcceptedMap;
  /** the decisions that the window knew before; if another window has made others, nothing is written */
  knownDecisions?: AcceptedMap;
  /** the `version` of the entry that the user decided on; if the file has another by now, nothing is written */
  version?: string;
  /** whether the user has finished the file; in a batch, true by default */
  completed?: boolean;
}

export interface RevertResult {
  reverted: boolean;
  /** why the file wasn't reverted */
  reason?: string;
  /** the file was left alone, since the revert would remove lines that somebody else may have written */
  isMixed?: boolean;
  /** where a file that was left alone had been before a command of the chat renamed it */
  formerPath?: string;
  filePath?: string;
  /** where the version with the user's own changes is kept, if the revert has removed these too */
  keptVersion?: string;
  /** null when the file was gone */
  previousOnDiskContent: string | null;
  deletedRow?: DeletedSnapshotRow;
}

/** A reverted file. Any window can undo the revert, which keeps what was changed in the file since. */
export interface RevertedFile {
  filePath: string;
  snapshotId: string;
  /** when the file was reverted; files that were reverted together have the same time */
  at: number;
  /** the chat has written files since, so the revert can't be undone any more */
  isOvertaken: boolean;
  /** the agent's tool calls whose changes are all gone */
  calls: string[];
}

/** Tells the model that the user has reverted the chat's changes to a file, or put them back. */
export interface ReviewNews {
  filePath: string;
  isPutBack: boolean;
  /** the user has reverted only some of the changes */
  isPartial?: true;
  /** the file doesn't exist now */
  isGone?: true;
}

/** Tells the model that a file or folder has another name, since the user has reverted a rename or put it back. */
export interface NameNews {
  /** the path that the model knows */
  formerPath: string;
  filePath: string;
}

export interface ReviewWriteResult {
  written: boolean;
  /** why the file wasn't written */
  reason?: string;
  /** the file was left alone, since the reverted changes contain lines that somebody else has written */
  isMixed?: boolean;
  filePath?: string;
  previousOnDiskContent: string | null;
}

export interface FileChangeRequests {
  "fcs:list"(request: ChatFiles): { entries: ReviewSnapshotEntry[]; knownPaths: string[] };
  "fcs:stats"(request: ChatFiles): ReviewStats;
  "fcs:delete-chat"(request: ChatFiles): void;
  /** reverts all changes of a file */
  "fcs:revertFile"(request: ChatFile): RevertResult;
  /**
   * `isUnseen`: the user doesn't see the changes, so files that may also hold somebody else's work are left alone.
   * `isReplaced`: the chat goes on without the replies that made the changes, so the model needn't be told.
   * `since`: leaves out files that the chat had changed before this time.
   */
  "fcs:revertAll"(
    request: ChatFiles & { isUnseen?: boolean; isReplaced?: boolean; since?: number },
  ): RevertResult[];
  "fcs:reverts"(request: ChatFiles): RevertedFile[];
  /** returns what the model must still be told, each time until "fcs:noteTold" confirms that it was */
  "fcs:takeNews"(request: ChatFiles & { turnToken: string }): (ReviewNews | NameNews)[];
  "fcs:noteTold"(request: ChatFiles & { turnToken: string }): void;
  /** writes a reply's edits as the user decided; returns for each file null, or why it wasn't written */
  "fcs:writeDecided"(request: DecidedFiles): (string | null)[];
  /** returns the paths of the removed rows */
  "fcs:clearCompleted"(request: ChatFiles): string[];
  "fcs:setCompleted"(request: ChatFile & { completed: boolean }): void;
  "fcs:writeReviewMerged"(request: ChatFiles & ReviewedText): ReviewWriteResult;
  "fcs:writeReviewMergedBatch"(request: ChatFiles & { files: ReviewedText[] }): ReviewWriteResult[];
  /** returns which files were restored; one that fails doesn't stop the others */
  "fcs:undoReverts"(
    request: ChatFiles & { snapshotIds: string[] },
  ): { filePath: string; restored: boolean }[];
  "fcs:restoreSnapshot"(request: ChatFile & DeletedSnapshotRow & { previousOnDiskContent: string | null }): {
    restored: boolean;
  };
  "fcs:start-watch"(request: ChatFiles): void;
  "fcs:stop-watch"(request: { chatId: string }): void;
}

export interface FileRename {
  oldPath: string;
  newPath: string;
  /** set if what had the new path before has the old one now */
  isExchange?: boolean;
}

export interface FileChangeEvents {
  /**
   * Files or folders were renamed, in Vantre or by a command of a chat. They follow one another: a file can get a name that
   * another has just left.
   */
  "fcs:renamed"(renames: FileRename[]): void;
  /** another window has decided on edits in the chat's replies */
  "fcs:decided"(change: { chatId: string }): void;
  "fcs:updated"(change: { chatId: string }): void;
  "fcs:captured"(change: {
    chatId: string;
    filePath: string;
    reason: "currentChatWrite" | "externalChange";
  }): void;
}
