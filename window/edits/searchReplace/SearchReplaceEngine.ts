/*
 * Turns a model's search/replace block into the new text of a file. The pairs are applied in
 * order, each to the text that the previous ones left, with LF endings throughout; the file's own
 * endings come back at the end. One failed pair makes the whole result null, so a caller never
 * gets a partly changed text.
 */
import { LogCategory, logger } from "../../logger";
import { toPlainEnds, withLineEndsOf } from "./lineText";
import { parsePairs } from "./parsePairs";
import { placePair } from "./placePair";
import {
  MergeErrorType,
  type SearchReplaceError,
  type SearchReplacePair,
  type SearchReplaceRequest,
  type SearchReplaceResult,
} from "./types";

const log = (level: "info" | "warn", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.RENDERER, `[SEARCH-REPLACE] ${message}`, ...values);

/** Applies the search/replace pairs that a model wrote for a file. Errors are returned, not thrown. */
async function applySearchReplace({
  originalText,
  filepath,
  searchReplace,
}: SearchReplaceRequest): Promise<SearchReplaceResult> {
  const pairs = parsePairs(searchReplace);
  log("info", 'Parsed {} pair(s) for "{}"', pairs.length, filepath);
  return applyPairs(originalText, filepath, pairs);
}

/**
 * Takes pairs that are already parsed, so another reader of pairs can share the same rules.
 */
export function applyPairs(
  originalText: string,
  filepath: string,
  pairs: readonly SearchReplacePair[],
): SearchReplaceResult {
  if (!pairs.length) {
    log("warn", "No valid SEARCH/REPLACE pairs found.");
    return { result: null, errors: [{ errorType: MergeErrorType.NO_PAIRS }] };
  }
  // A single pair with an empty search text holds the text of the whole file.
  if (pairs.length === 1 && !pairs[0].search.trim())
    return { result: withLineEndsOf(originalText, wholeFile(pairs[0].replace)), errors: [] };

  const errors: SearchReplaceError[] = [];
  let text = toPlainEnds(originalText);
  // Once one pair was placed by similarity, the whole result counts as a guess.
  let isGuess = false;
  for (const pair of pairs) {
    // Skipping isn't an error: if all of several pairs have empty searches, the file's text comes
    // back unchanged.
    if (!pair.search.trim()) {
      log("info", "Skipping empty search (multiple pairs)");
      continue;
    }
    const placed = tryPair(text, filepath, pair);
    if ("text" in placed) {
      text = placed.text;
      isGuess ||= placed.isGuess;
    } else errors.push(placed);
    // Later pairs may build on the text that this one would have written, so trying them would
    // give misleading errors. A pair that failed with an exception doesn't stop the loop.
    if (errors.at(-1)?.errorType === MergeErrorType.NO_MATCH) break;
  }
  if (errors.length) {
    log("warn", "Completed with {} error(s) for {}", errors.length, filepath);
    return { result: null, errors };
  }
  log("info", "Completed with {} characters for {}", text.length, filepath);
  // The key `isGuess` is present only when it is true.
  return { result: withLineEndsOf(originalText, text), errors, ...(isGuess && { isGuess }) };
}

/** The text of a whole file, without empty lines at its beginning and end. */
const wholeFile = (text: string): string => toPlainEnds(text.trimEnd().replace(/^(?:[^\S\n]*\n)+/, ""));

/**
 * Returns either the placed text or an error entry; the caller tells them apart by the key `text`.
 */
function tryPair(text: string, filepath: string, { search, replace }: SearchReplacePair) {
  try {
    // `text` has LF endings, so a pair with CRLF has to be converted to match it.
    const placed = placePair({ search: toPlainEnds(search), replace: toPlainEnds(replace) }, text);
    if (placed) return placed;
    log("warn", "No match for: {}", search.slice(0, 120));
    return { errorType: MergeErrorType.NO_MATCH, searchString: search.trim() };
  } catch (error) {
    log("warn", "Error during advanced search-replace for {}: {}", filepath, String(error));
    return {
      errorType: MergeErrorType.ADV_SEARCH_FAILED,
      searchString: search.trim(),
      errorDescription: describe(error),
    };
  }
}

function describe(error: unknown): string {
  if (typeof error === "string") return error;
  // Anything can be thrown, so a value without a message is described by its string form.
  const { message, stack } = error as Partial<Error>;
  return (message ?? String(error)) + (stack ? `\nStack: ${stack}` : "");
}

export const SearchReplaceEngine = { applySearchReplace };
