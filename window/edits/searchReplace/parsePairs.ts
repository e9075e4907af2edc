import type { SearchReplacePair } from "./types";

const PAIR =
  /(?<!<)<{7}[ \t]*SEARCH[ \t]*\r?\n([\s\S]*?)(?:\r?\n)?(?<!=)={7}[ \t]*\r?\n([\s\S]*?)(?:\r?\n)?(?<!>)>{7}[ \t]*REPLACE/g;

/** Reads a model's search/replace pairs. Their markers have to be exact. */
export const parsePairs = (block: string): SearchReplacePair[] =>
  [...block.trim().matchAll(PAIR)].map(([, search, replace]) => ({ search, replace }));

const START = /[<>]{3,}\s*SEARCH/i;
const DIVIDER = /={5,}/;
const END = /[<>]{3,}\s*REPLACE/i;

/** Reads pairs even if the markers aren't exactly right or the last one is missing. */
export function parseSearchReplaceBlocks(text: string): SearchReplacePair[] {
  const pairs: { search: string[]; replace: string[] }[] = [];
  let part: "search" | "replace" | undefined;
  for (const line of text.split(/\r?\n/)) {
    if (START.test(line)) {
      pairs.push({ search: [], replace: [] });
      part = "search";
    } else if (DIVIDER.test(line)) {
      if (part === "search") part = "replace";
    } else if (END.test(line)) {
      if (part === "replace") part = undefined;
    } else if (part) pairs.at(-1)?.[part].push(line);
  }
  return pairs
    .map(({ search, replace }) => ({ search: search.join("\n"), replace: replace.join("\n") }))
    .filter(({ search, replace }) => search.trim() || replace.trim());
}
