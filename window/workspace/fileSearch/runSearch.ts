/*
 * Runs one search from request to grouped results. The host's answer is freed of its out-of-time
 * marker, capped, reduced to files in the current tree, and then grouped. The flags come from
 * comparing the lists between these steps, so their order matters.
 */
import { MOST_SEARCH_HITS, OUT_OF_TIME_LINE, type SearchHit } from "../../../contract";
import { fileSystemService, useFileBrowserStore } from "../../files";
import { groupHits, type SearchResultGroup } from "./groupHits";
import { createTreeLookup } from "./knownFiles";
import type { SearchOptions } from "./searchPattern";

export const SEARCH_MODES = ["all", "filename", "content"] as const;
export type SearchMode = (typeof SEARCH_MODES)[number];

export interface SearchRequest extends SearchOptions {
  term: string;
  mode: SearchMode;
}

/**
 * File name mode goes before isRegex, and isRegex before the content mode, so a regex search asks
 * the same of the host for "all" and "content".
 */
function askHost(projectPath: string, { term, mode, isRegex, isCaseSensitive }: SearchRequest) {
  const search =
    mode === "filename"
      ? fileSystemService.searchFileNames
      : isRegex
        ? fileSystemService.searchProjectRegex
        : mode === "content"
          ? fileSystemService.searchContentOnly
          : fileSystemService.searchProjectText;
  return search(projectPath, term, isCaseSensitive);
}

export interface SearchResults {
  groups: SearchResultGroup[];
  /** there are more matches than these */
  hasMore: boolean;
  /** the search took too long and was stopped before it had read all files */
  isOutOfTime: boolean;
  /** the host's regular expressions don't support this pattern */
  isRefused: boolean;
}

export async function runSearch(projectPath: string, request: SearchRequest): Promise<SearchResults> {
  // Null keeps a failed request apart from an empty answer, which isRefused needs.
  const answer = await askHost(projectPath, request).catch(() => null);
  const all: SearchHit[] = answer ?? [];
  const found = all.filter(({ line }) => line !== OUT_OF_TIME_LINE);
  // Names and lines have separate limits, so many name hits can't crowd out the lines.
  const hits = [
    ...found.filter(({ line }) => line === 0).slice(0, MOST_SEARCH_HITS.names),
    ...found.filter(({ line }) => line !== 0).slice(0, MOST_SEARCH_HITS.lines),
  ];
  const lookUp = createTreeLookup(useFileBrowserStore.getState().directoryTree, projectPath);
  const shown = hits.filter(({ file }) => !file.endsWith("package-lock.json") && lookUp(file));
  // hasMore compares the lists before the tree filter, so files dropped there don't set it.
  return {
    groups: groupHits(projectPath, shown, request.term, request),
    hasMore: hits.length < found.length,
    isOutOfTime: found.length < all.length,
    isRefused: answer === null && request.isRegex,
  };
}
