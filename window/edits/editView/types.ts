import type { DiffPart } from "../../../contract/diffParts";
import type { ChunkAction, FileAction } from "../fileDiffs/types";
import type { SearchReplaceError } from "../searchReplace/types";

/** One file of the view in which the user decides on file edits. */
export interface ReviewFileBlock {
  /** the file's path, which identifies the block in the view */
  filename: string;
  state: "streaming" | "merging" | "done" | "error";
  /** the SEARCH/REPLACE text of the edit */
  content: string;
  /** the text that the changes apply to */
  originalContent: string;
  /** the text with every change applied */
  result: string;
  errors: readonly SearchReplaceError[];
  /** why the last decision couldn't be saved, or another message that the user has to see */
  problem?: string;
  /** the changes to decide on */
  parts: readonly DiffPart[];
  isNewFile?: boolean;
}

/** Carries out the user's decisions. */
export interface SaveManager {
  decideChange(action: ChunkAction): unknown;
  decideFile(action: FileAction): unknown;
  undoLastAction(): unknown;
}
