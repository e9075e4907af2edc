/*
 * Replays older edits on the present text of their files. One function tells from the chat's
 * records whether a later message touched the same file. The two revalidating functions read the
 * file, apply the stored SEARCH/REPLACE text forwards or backwards, and return either a fresh diff
 * with the merged content or a typed failure. They write nothing themselves, so using the merged
 * content is left to the caller.
 */
import { readFileContent } from "../../files";
import { LogCategory, logger } from "../../logger";
import { diffTexts } from "../diffParts/diffTexts";
import { editedFilePath } from "../fileDiffs/editedFilePath";
import type { ChatDiffs, FileDiff, FileDiffId } from "../fileDiffs/types";
import { parseSearchReplaceBlocks } from "../searchReplace/parsePairs";
import { applyPairs, SearchReplaceEngine } from "../searchReplace/SearchReplaceEngine";
import { MergeErrorType, type SearchReplaceError } from "../searchReplace/types";
import type { FailedPair, HistoricalMergeErrorType, RemergeResult } from "./types";

const log = (level: "info" | "warn", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.RENDERER, `[HistoricalRemerge] ${message}`, ...values);

/** Whether no later message of the chat edited the file. */
export function isLatestEditForFile(
  filepath: string,
  _chatId: string,
  messageId: string,
  chatDiffs: ChatDiffs,
): boolean {
  // A map lists its keys in the order of insertion, so a higher place means a later message. With
  // m1, m2 and m3, and m2 as `messageId`, only m3 is searched.
  const ids = [...chatDiffs.keys()];
  const place = ids.indexOf(messageId);
  // An unknown message counts as the latest, so `validateEditAction` lets its action through
  // without a revalidation.
  if (place < 0) {
    log("warn", "Message {} not found in chat diffs", messageId);
    return true;
  }
  // A later edit counts whatever its status is, but its path has to be exactly the same text.
  const newer = ids
    .slice(place + 1)
    .find((id) => chatDiffs.get(id)?.fileDiffs.some(({ diffId }) => diffId.filepath === filepath));
  if (newer) log("info", "Found newer edit for {} in {}", filepath, newer);
  return !newer;
}

/**
 * A failed read gives null just like a missing file, so the callers treat both alike. They compare
 * with `=== null`, so a file with empty text still counts as existing.
 */
async function readCurrent(projectPath: string, diffId: FileDiffId): Promise<string | null> {
  try {
    return await readFileContent(editedFilePath(projectPath, diffId));
  } catch (error) {
    log("warn", "Failed to read file {}: {}", diffId.filepath, String(error));
    return null;
  }
}

const failure = (
  type: HistoricalMergeErrorType,
  message: string,
  failedPairs: FailedPair[] = [],
): RemergeResult => ({ success: false, error: { type, message, failedPairs } });

/**
 * `before` is the file's text of now and not that of the time of the edit, so the diff shows what
 * replaying would change today.
 */
const success = (before: string, mergedContent: string, changeExplanation: string): RemergeResult => ({
  success: true,
  newDiff: { diffPartsList: diffTexts(before, mergedContent), mergedContent, changeExplanation },
});

/** Applies an older edit to the current file. */
export async function revalidateHistoricalEdit(
  diffId: FileDiffId,
  { rawSearchReplaceText, fileEditDescription }: FileDiff,
  projectPath: string,
): Promise<RemergeResult> {
  const { filepath } = diffId;
  const current = await readCurrent(projectPath, diffId);
  if (current === null) {
    // A missing file is only acceptable if the edit creates it, which means exactly one pair with
    // a blank search part. An edit with two pairs, or with one that searches for `foo`, has
    // nothing left to match and ends as `FILE_DELETED`.
    const pairs = parseSearchReplaceBlocks(rawSearchReplaceText);
    if (pairs.length !== 1 || pairs[0].search.trim())
      return failure("FILE_DELETED", messageOf("FILE_DELETED", 0, filepath));
    log("info", "File doesn't exist but this is a new file creation - proceeding");
  }
  const { result, errors } = await SearchReplaceEngine.applySearchReplace({
    originalText: current ?? "",
    filepath,
    searchReplace: rawSearchReplaceText,
  });
  // A null result counts as a failure even without errors. `classify` then returns `NO_MATCH`, and
  // the list of failed pairs stays empty.
  if (errors.length || result === null) {
    const type = classify(errors);
    const failedPairs = errors.map((error, index) => ({
      index,
      searchText: error.searchString ?? "",
      reason: reasonOf(error),
    }));
    return failure(type, messageOf(type, failedPairs.length, filepath), failedPairs);
  }
  const remerged = success(current ?? "", result, fileEditDescription);
  log("info", "Revalidation succeeded for {}", filepath);
  return remerged;
}

/** Applies an older edit in reverse to the current file. */
export async function revalidateHistoricalUndo(
  diffId: FileDiffId,
  { rawSearchReplaceText }: FileDiff,
  projectPath: string,
): Promise<RemergeResult> {
  const pairs = parseSearchReplaceBlocks(rawSearchReplaceText);
  // Checked before the file is read: without pairs there is nothing to reverse, whatever the file
  // contains.
  if (!pairs.length) return failure("NO_MATCH", "No valid SEARCH/REPLACE pairs found in the original edit.");
  const current = await readCurrent(projectPath, diffId);
  if (current === null)
    return failure("FILE_DELETED", `Cannot undo: the file "${diffId.filepath}" has been deleted.`);

  // Swaps the two sides of each pair. An edit that turned `a = 1` into `a = 2` now searches for `a
  // = 2` and puts `a = 1` back. Trimming leaves the blank space around the inserted text out of
  // the search.
  const inverse = pairs.map(({ search, replace }) => ({ search: replace.trim(), replace: search.trim() }));
  // A text that the edit only removed can't be restored, since nothing in the file shows where it was.
  const lost = inverse
    .filter(({ search }) => !search)
    .map(({ replace }) => ({ errorType: MergeErrorType.NO_MATCH, searchString: replace }));
  // One pair that can't be restored fails the whole undo. If one of three pairs only removed text,
  // `applyPairs` isn't called and none of the three is reversed.
  const { result, errors } = lost.length
    ? { result: null, errors: lost }
    : applyPairs(current, diffId.filepath, inverse);
  if (!errors.length && result !== null) return success(current, result, "Undo operation");
  // Each failure from here is reported as `NO_MATCH`, whatever type the single errors have.
  return failure(
    "NO_MATCH",
    "Cannot undo: the accepted changes have been further modified.",
    errors.map(({ searchString = "" }, index) => ({
      index,
      searchText: searchString,
      reason: "The text that was inserted by this edit has been modified since then.",
    })),
  );
}

/**
 * Reduces the errors of one merge to a single type. Ambiguity is recognised by the words in
 * `errorDescription`, so rewording those messages can change the outcome. An `ADV_SEARCH_FAILED`
 * error that mentions "multiple" gives `MULTIPLE_MATCHES`, even next to a `NO_MATCH` error. The
 * same error type without such a word gives `PARTIAL_FAILURE` if it stands alone.
 */
function classify(errors: readonly SearchReplaceError[]): HistoricalMergeErrorType {
  const has = (type: string) => errors.some(({ errorType }) => errorType === type);
  const isAmbiguous = errors.some(({ errorDescription = "" }) =>
    /multiple|ambiguous/i.test(errorDescription),
  );
  if (!errors.length) return "NO_MATCH";
  // Has to be tested before `NO_MATCH`, or a mixed list would lose the hint that the text was
  // found in several places.
  if (has(MergeErrorType.ADV_SEARCH_FAILED) && isAmbiguous) return "MULTIPLE_MATCHES";
  return has(MergeErrorType.NO_MATCH) ? "NO_MATCH" : "PARTIAL_FAILURE";
}

function reasonOf({ errorType, errorDescription }: SearchReplaceError): string {
  if (errorType === MergeErrorType.NO_MATCH) return "The search text was not found in the current file.";
  if (errorType === MergeErrorType.NO_PAIRS) return "No valid SEARCH/REPLACE pairs could be parsed.";
  // Only this type passes on the description that came with the error; the others get a fixed
  // sentence.
  if (errorType === MergeErrorType.ADV_SEARCH_FAILED)
    return errorDescription ?? "The search algorithm encountered an error.";
  return "Unknown error occurred during merge.";
}

/**
 * Builds all the texts and picks one by type. `failed` appears only in the text for
 * `PARTIAL_FAILURE`, where 2 gives "2 edit(s) could not be applied", so the caller for a deleted
 * file can pass 0. A type without an entry gets the general sentence at the end.
 */
const messageOf = (type: HistoricalMergeErrorType, failed: number, path: string): string =>
  ({
    FILE_DELETED: `The file "${path}" no longer exists.`,
    NO_MATCH: `The edit could not be applied because the file has changed. The original code to replace was not found in the current version of ${path}.`,
    MULTIPLE_MATCHES: `The edit could not be applied because the search text matches multiple locations in ${path}. This is ambiguous and could cause unintended changes.`,
    PARTIAL_FAILURE: `${failed} edit(s) could not be applied because the code has changed.`,
  })[type] ?? "An unexpected error occurred while applying the edit.";
