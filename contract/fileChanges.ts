/** Snapshots of the files a chat changed, so that every change can be reviewed and taken back. */

import type { AcceptedMap } from "./fileDiffs";
import type { DecidedFiles } from "./mergeFileDiffs";

export interface ReviewSnapshotEntry {
  filePath: string;
  baselineContent: string;
  baselineExisted: boolean;
  /** as the review first saw it; null when the file was gone */
  currentContent: string | null;
  /** on the changes between both texts; they are in the file already */
  decisions?: AcceptedMap;
  /** names the two texts that the review compares; a decision holds for these alone */
  version?: string;
  added: number;
  removed: number;
  completed: boolean;
}

export interface ReviewStats {
  rows: number;
  visible: number;
  pendingVisible: number;
  totalAdded: number;
  totalRemoved: number;
}

/** Names the review of a chat's last reply, in the place of the chat's id. */
export const lastReplyOf = (chatId: string): string => `${chatId}.reply`;

interface ChatFiles {
  chatId: string;
  projectDir?: string;
}
interface ChatFile extends ChatFiles {
  filePath: string;
}

/** What brings a deleted snapshot row back. */
export interface DeletedSnapshotRow {
  baselineContent: string;
  baselineExisted: boolean;
  createdAt: number;
  snapshotId: string;
}

/** What the user's decisions leave of a file. */
export interface ReviewedText {
  filePath: string;
  content: string;
  decisions?: AcceptedMap;
  /** those that the window knew of before; where another window has made others, nothing is written */
  knownDecisions?: AcceptedMap;
  /** of the entry that the user decided on; where the file has another by now, nothing is written */
  version?: string;
}

/** Takes one file back to before an action of the review. */
export interface ReviewUndo {
  filePath: string;
  /** null when there was no file; nothing for what the host has: the file before a revert, or undecided */
  previousOnDiskContent?: string | null;
  previousMapping: AcceptedMap;
  knownDecisions: AcceptedMap;
  /** of the revert that is undone */
  snapshotId?: string;
}

export interface RevertResult {
  reverted: boolean;
  /** why it wasn't */
  reason?: string;
  /** it was left because somebody else has changed lines that the chat wrote */
  isMixed?: boolean;
  filePath?: string;
  /** null when the file was gone */
  previousOnDiskContent: string | null;
  deletedRow?: DeletedSnapshotRow;
}

/** A file that was taken back, as any window can undo it. */
export interface RevertedFile {
  filePath: string;
  snapshotId: string;
  /** when; files that were reverted at once have the same time */
  at: number;
  /** those that held before */
  decisions: AcceptedMap;
  /** nobody has written the file since */
  isUntouched: boolean;
  /** the agent's calls of which nothing is left */
  calls: string[];
}

/** A change of the chat that the user has taken back or put back since the model was last told. */
export interface ReviewNews {
  filePath: string;
  isPutBack: boolean;
  /** only some of the chat's changes to the file were */
  isPartial?: true;
  /** the file doesn't exist now */
  isGone?: true;
}

export interface ReviewWriteResult {
  written: boolean;
  /** why it wasn't */
  reason?: string;
  filePath?: string;
  previousOnDiskContent: string | null;
}

export interface FileChangeRequests {
  "fcs:list"(request: ChatFiles): { entries: ReviewSnapshotEntry[]; knownPaths: string[] };
  "fcs:stats"(request: ChatFiles): ReviewStats;
  "fcs:delete-chat"(request: ChatFiles): void;
  "fcs:revertFile"(request: ChatFile): RevertResult;
  /**
   * `isUnseen`: the user doesn't have the changes before them. `isReplaced`: the chat goes on without the reply that
   * made them, so the model needn't be told.
   */
  "fcs:revertAll"(request: ChatFiles & { isUnseen?: boolean; isReplaced?: boolean }): RevertResult[];
  "fcs:reverts"(request: ChatFiles): RevertedFile[];
  /** what the model hasn't been told yet; each is answered until `fcs:noteTold` says that the turn told it */
  "fcs:takeNews"(request: ChatFiles & { turnToken: string }): ReviewNews[];
  "fcs:noteTold"(request: ChatFiles & { turnToken: string }): void;
  /** writes what the user chose of a reply's edits; answers for each file nothing, or why it was left as it is */
  "fcs:writeDecided"(request: DecidedFiles): (string | null)[];
  /** answers the paths of the dropped rows */
  "fcs:clearCompleted"(request: ChatFiles): string[];
  "fcs:setCompleted"(request: ChatFile & { completed: boolean }): void;
  "fcs:writeReviewMerged"(request: ChatFiles & ReviewedText): ReviewWriteResult;
  "fcs:writeReviewMergedBatch"(request: ChatFiles & { files: ReviewedText[] }): ReviewWriteResult[];
  /** answers which files were taken back; one that can't be doesn't keep the others */
  "fcs:undoReview"(
    request: ChatFiles & { items: ReviewUndo[] },
  ): { filePath: string; restored: boolean; reason?: string }[];
  "fcs:restoreSnapshot"(request: ChatFile & DeletedSnapshotRow & { previousOnDiskContent: string | null }): {
    restored: boolean;
  };
  "fcs:start-watch"(request: ChatFiles): void;
  "fcs:stop-watch"(request: { chatId: string }): void;
}

export interface FileChangeEvents {
  /** another window has decided on edits of the chat's replies */
  "fcs:decided"(change: { chatId: string }): void;
  "fcs:updated"(change: { chatId: string }): void;
  "fcs:captured"(change: {
    chatId: string;
    filePath: string;
    reason: "currentChatWrite" | "externalChange";
  }): void;
}
