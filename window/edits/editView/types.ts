import type { DiffPart } from "../diffParts/diffParts";
import type { ChunkAction, FileAction } from "../fileDiffs/types";
import type { SearchReplaceError } from "../searchReplace/types";

/** One file of the view in which the user decides on file edits. */
export interface ReviewFileBlock {
  /** the file's path, which identifies the block in the view */
  filename: string;
  state: "streaming" | "merging" | "done" | "error" | "save-conflict";
  /** the SEARCH/REPLACE text of the edit; empty in a review */
  content: string;
  /** the text that the changes apply to */
  originalContent?: string;
  /** the text with every change applied */
  result?: string;
  errors: readonly SearchReplaceError[];
  /** why the last decision couldn't be saved, or another message that the user has to see */
  problem?: string;
  diffPartsList?: readonly DiffPart[];
  isNewFile?: boolean;
}

/** A reply's blocks that aren't files have these reserved names. */
export const isFileBlockName = (name: string | null | undefined): name is string =>
  Boolean(name) && !name?.startsWith("_raw_text") && name !== ":file_requests" && name !== ":reasoning";

/** Carries out the user's decisions. */
export interface SaveManager {
  decideChange(action: ChunkAction): unknown;
  decideFile(action: FileAction): unknown;
  undoLastAction(): unknown;
}
