import { LogCategory, logger } from "../../logger";
import { applyStrategyCascade } from "./applyStrategyCascade";
import { convertLineEndings, detectLineEnding } from "./lineText";
import { parsePairs } from "./parsePairs";
import {
  MergeErrorType,
  type SearchReplaceError,
  type SearchReplacePair,
  type SearchReplaceRequest,
  type SearchReplaceResult,
} from "./types";

const log = (level: "info" | "warn", message: string, ...values: unknown[]) =>
  logger[level](LogCategory.RENDERER, `[SEARCH-REPLACE] ${message}`, ...values);

/** Turns a file's text and the pairs of a file block into the file's new text. It never fails by throwing. */
async function applySearchReplace({
  originalText,
  filepath,
  searchReplace,
}: SearchReplaceRequest): Promise<SearchReplaceResult> {
  const pairs = parsePairs(searchReplace);
  log("info", 'Parsed {} pair(s) for "{}"', pairs.length, filepath);
  return applyPairs(originalText, filepath, pairs);
}

export function applyPairs(
  originalText: string,
  filepath: string,
  pairs: readonly SearchReplacePair[],
): SearchReplaceResult {
  if (!pairs.length) {
    log("warn", "No valid SEARCH/REPLACE pairs found.");
    return { result: null, errors: [{ errorType: MergeErrorType.NO_PAIRS }] };
  }
  const ending = detectLineEnding(originalText);
  // An empty search alone makes the file, or makes it anew.
  if (pairs.length === 1 && !pairs[0].search.trim())
    return { result: convertLineEndings(pairs[0].replace, ending), errors: [] };

  const errors: SearchReplaceError[] = [];
  let text = originalText;
  for (const pair of pairs) {
    if (!pair.search.trim()) {
      log("info", "Skipping empty search (multiple pairs)");
      continue;
    }
    const placed = placePair(text, filepath, pair);
    if (typeof placed === "string") text = convertLineEndings(placed, ending);
    else errors.push(placed);
    if (errors.at(-1)?.errorType === MergeErrorType.NO_MATCH) break;
  }
  if (errors.length) log("warn", "Completed with {} error(s) for {}", errors.length, filepath);
  else log("info", "Completed with {} characters for {}", text.length, filepath);
  return { result: errors.length ? null : text, errors };
}

function placePair(text: string, filepath: string, { search, replace }: SearchReplacePair) {
  try {
    const [searchText, replaceText, fileText] = [search, replace, text].map((part) =>
      convertLineEndings(part, "\n"),
    );
    const changed = applyStrategyCascade(searchText, replaceText, fileText);
    if (changed !== undefined) return changed;
    log("warn", "No match for: {}", search.slice(0, 120));
    return { errorType: MergeErrorType.NO_MATCH, searchString: search };
  } catch (error) {
    log("warn", "Error during advanced search-replace for {}: {}", filepath, String(error));
    return {
      errorType: MergeErrorType.ADV_SEARCH_FAILED,
      searchString: search,
      errorDescription: describe(error),
    };
  }
}

function describe(error: unknown): string {
  if (typeof error === "string") return error;
  const { message, stack } = error as Partial<Error>;
  return (message ?? String(error)) + (stack ? `\nStack: ${stack}` : "");
}

export const SearchReplaceEngine = { applySearchReplace };
