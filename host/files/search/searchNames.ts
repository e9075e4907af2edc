import { join, sep } from "node:path";
import { MOST_SEARCH_HITS, type SearchHit } from "../../../contract";
import type { SearchQuery } from "./searchContents";
import { searchInOrder } from "./searchInOrder";

/** Finds files whose name or path contains the text. Line 0 stands for the whole file. */
export async function searchNames({ root, text, caseSensitive }: SearchQuery): Promise<SearchHit[]> {
  const form = (path: string) => (caseSensitive ? path : path.toLowerCase());
  const wanted = form(text);
  return searchInOrder(root, ["--files"], MOST_SEARCH_HITS.names, (output, add) => {
    const paths = output.split("\0");
    const rest = paths.pop() ?? "";
    for (const path of paths) {
      if (!form(path).includes(wanted)) continue;
      const name = path.slice(path.lastIndexOf(sep) + 1);
      const content = form(name).includes(wanted) ? name : path;
      if (!add({ file: join(root, path), line: 0, content })) return null;
    }
    return rest;
  });
}
