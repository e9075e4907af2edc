import type { DiffPart } from "../diffParts/diffParts";
import type { SaveAction } from "../saving/saveActions";
import type { SearchReplaceError } from "../searchReplace/types";

/** One file of the view in which the user goes through file edits. */
export interface ReviewFileBlock {
  /** the path as the view's host keys it */
  filename: string;
  state: "streaming" | "merging" | "done" | "error" | "save-conflict";
  /** the SEARCH/REPLACE text of the edit; empty in a review */
  content: string;
  /** what the changes apply to */
  originalContent?: string;
  /** the text with every change applied */
  result?: string;
  /** shown as the current text where the save manager knows none */
  mergeResponse?: string;
  errors: readonly SearchReplaceError[];
  /** why the last decision couldn't be saved, or what the user has to look at */
  problem?: string;
  diffPartsList?: readonly DiffPart[];
  isNewFile?: boolean;
  /** there is no such file any more */
  isGone?: boolean;
  order?: number;
}

/** Blocks of a reply that aren't files are kept under names of their own. */
export const isFileBlockName = (name: string | null | undefined): name is string =>
  Boolean(name) && !name?.startsWith("_raw_text") && name !== ":file_requests" && name !== ":reasoning";

/** Carries out the user's decisions. */
export interface SaveManager {
  applySaveAction(action: SaveAction): unknown;
  undoLastAction(): unknown;
  /** the text that the file should have now, or null */
  computeExpectedFileSaveContents(block: ReviewFileBlock): string | null;
}
