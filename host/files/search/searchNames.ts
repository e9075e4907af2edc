import { join, sep } from "node:path";
import { MOST_SEARCH_HITS, type SearchHit } from "../../../contract";
import type { SearchQuery } from "./searchContents";
import { searchInOrder } from "./searchInOrder";

/** Finds files whose name or path contains the text. Each hit has line 0, which stands for the whole file. */
export async function searchNames({ root, text, caseSensitive }: SearchQuery): Promise<SearchHit[]> {
  const form = (path: string) => (caseSensitive ? path : path.toLowerCase());
  // An accented letter can be stored as one character or as two. Keyboards type one character, but the names of files
  // on macOS often have two.
  const wanted = form(text.replaceAll("/", sep));
  const spellings = [...new Set([wanted.normalize("NFC"), wanted.normalize("NFD")])];
  const matches = (path: string) => spellings.some((spelling) => form(path).includes(spelling));
  return searchInOrder(root, ["--files"], MOST_SEARCH_HITS.names, (output, add) => {
    const paths = output.split("\0");
    const rest = paths.pop() ?? "";
    for (const path of paths) {
      if (!matches(path)) continue;
      const name = path.slice(path.lastIndexOf(sep) + 1);
      const content = matches(name) ? name : path;
      if (!add({ file: join(root, path), line: 0, content })) return null;
    }
    return rest;
  });
}
