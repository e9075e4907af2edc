import type { SearchReplaceError } from "../../../contract";

export type { SearchReplaceError } from "../../../contract";

export interface SearchReplacePair {
  search: string;
  replace: string;
}

/** These values are stored with failed edits, so they mustn't change. */
export const MergeErrorType = {
  NO_PAIRS: "The model's response did not contain any valid SEARCH/REPLACE pair to apply to the file",
  NO_MATCH: "NO_MATCH",
  ADV_SEARCH_FAILED: "ADV_SEARCH_FAILED",
  OUTSIDE_PROJECT: "OUTSIDE_PROJECT",
  UNREADABLE: "UNREADABLE",
} as const;
export type MergeErrorType = (typeof MergeErrorType)[keyof typeof MergeErrorType];

export interface SearchReplaceRequest {
  /** empty for a file that doesn't exist */
  originalText: string;
  /** for the log */
  filepath: string;
  searchReplace: string;
}

export interface SearchReplaceResult {
  /** null when anything failed */
  result: string | null;
  errors: SearchReplaceError[];
  /** whether a search text wasn't found exactly and the most similar place was used */
  isGuess?: boolean;
}
