/** The file edits of replies and the decisions on them, as they are stored beside a chat. */

/** A run of whole lines. One with neither flag is in both texts. */
export interface DiffPart {
  /** with line breaks */
  value: string;
  /** only in the new text */
  added?: boolean;
  /** only in the old text */
  removed?: boolean;
  /** in chats of earlier versions: an unchanged part as the old text has it, where its white space differs */
  oldValue?: string;
  /** number of lines */
  count?: number;
  /** unchanged lines that stand only in the file itself; without a count, the rest of it */
  omitted?: boolean;
}

/**
 * The user's decisions on the changes of a file: true for accepted, false for rejected, nothing while
 * undecided. Changes are numbered from 0 in the order of the parts.
 */
export type AcceptedMap = Record<number, boolean>;

export interface SearchReplaceError {
  errorType: string;
  errorDescription?: string;
  /** the text that the error is about */
  searchString?: string;
  /** the second text, of a search that overlaps another */
  nextFindString?: string;
}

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
  /** the file had only something like the text to replace */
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
