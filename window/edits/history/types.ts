/*
 * Describes how applying an older edit to a file's current text turned out: either a new diff with
 * the merged text, or an error that lists the search texts that failed.
 */
import type { DiffPart } from "../diffParts/diffParts";

/**
 * The constant and the type share a name, so one import serves both as value and as type.
 */
export const HistoricalMergeErrorType = {
  NO_MATCH: "NO_MATCH",
  MULTIPLE_MATCHES: "MULTIPLE_MATCHES",
  FILE_DELETED: "FILE_DELETED",
  PARTIAL_FAILURE: "PARTIAL_FAILURE",
} as const;
export type HistoricalMergeErrorType =
  (typeof HistoricalMergeErrorType)[keyof typeof HistoricalMergeErrorType];

export interface FailedPair {
  index: number;
  searchText: string;
  reason: string;
}

interface HistoricalMergeError {
  type: HistoricalMergeErrorType;
  message: string;
  failedPairs: readonly FailedPair[];
}

/** The result of applying an edit to the current file. */
interface RemergedDiff {
  diffPartsList: DiffPart[];
  mergedContent: string;
  changeExplanation: string;
}

/**
 * Checking `success` first tells the compiler which of `newDiff` and `error` is there.
 */
export type RemergeResult =
  { success: true; newDiff: RemergedDiff } | { success: false; error: HistoricalMergeError };

export interface ValidationResult {
  status: "success" | "revalidation_succeeded" | "revalidation_failed" | "file_deleted";
  /** a later message edited the file too */
  isHistorical: boolean;
  newDiff?: RemergedDiff;
  error?: HistoricalMergeError;
}
