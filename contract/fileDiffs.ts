/** The file edits of replies and the decisions on them, as they are stored beside a chat. */

/** Consecutive whole lines. Without `added` or `removed`, they are in both texts. */
export interface DiffPart {
  /** with line breaks */
  value: string;
  /** only in the new text */
  added?: boolean;
  /** only in the old text */
  removed?: boolean;
  /** only in chats of earlier versions: the old text of an unchanged part, if its white space differs */
  oldValue?: string;
  /** number of lines */
  count?: number;
  /** unchanged lines that are left out here; without a `count`, all lines to the end of the file */
  omitted?: boolean;
}

/**
 * The user's decisions on the changes of a file: true for accepted, false for rejected, missing while undecided.
 * Changes are numbered from 0 in the order of the parts.
 */
export type AcceptedMap = Record<number, boolean>;

export interface SearchReplaceError {
  errorType: string;
  errorDescription?: string;
  /** the text that the error is about */
  searchString?: string;
  /** if two searches overlap, the text of the second one */
  nextFindString?: string;
}

/** Identifies one file edit of a reply. */
export interface FileDiffId {
  chatId: string;
  messageId: string;
  /** as the model or the tool gave it: relative to the project, or absolute */
  filepath: string;
  /** the tool call that made the edit; an edit written in the reply's text has an id of its own */
  toolCallId?: string;
}

export type FileDiffStatus = "streaming" | "merging" | "early-exit" | "error" | "save-conflict" | "done";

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
  /** the model's SEARCH/REPLACE blocks that make the edit; empty if a tool made it */
  rawSearchReplaceText: string;
  /** the texts of all blocks in the reply that edit this file, by tool call id, in order */
  blocks?: Record<string, string>;
  /** the path that the model wrote, if the edited file has another one */
  askedFilepath?: string;
  status: FileDiffStatus;
  /** missing until it's known */
  isNewFile?: boolean;
  diffMergeResults?: DiffMergeResults;
  /** the file held only a text similar to the one to replace */
  isGuess?: boolean;
  /** the error that kept the last decision from being saved */
  saveError?: string;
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

/** `toolCallId` selects one of several edits of the same file. */
export type DiffAction =
  | { level: "chunkAction"; action: ChunkAction; toolCallId?: string }
  | { level: "fileAction"; action: FileAction; toolCallId?: string }
  | { level: "messageAction"; action: MessageAction };

/** The decisions on a reply's edits, by path. The key for a tool's edit also contains the id of its call. */
export type DecisionMaps = Record<string, AcceptedMap>;

export interface ActionStackEntry {
  /** the decisions before the action */
  returnState: DecisionMaps;
  actionToUndo: DiffAction;
}

export interface MessageDiffState {
  /** in order of first appearance */
  fileDiffs: FileDiff[];
  /** oldest first */
  _actionStack: ActionStackEntry[];
}
