import { join, sep } from "node:path";
import type { SearchHit } from "../../../contract";
import { ripgrep } from "./ripgrep";
import type { SearchQuery } from "./searchContents";

const MOST_HITS = 2000;

/** The project's files whose name or path holds the text, at line 0. */
export async function searchNames({ root, text, caseSensitive }: SearchQuery): Promise<SearchHit[]> {
  const form = (path: string) => (caseSensitive ? path : path.toLowerCase());
  const wanted = form(text);
  const hits: SearchHit[] = [];
  await ripgrep(root, ["--files"], (output) => {
    const paths = output.split("\0");
    const rest = paths.pop() ?? "";
    for (const path of paths) {
      if (!form(path).includes(wanted)) continue;
      const name = path.slice(path.lastIndexOf(sep) + 1);
      hits.push({ file: join(root, path), line: 0, content: form(name).includes(wanted) ? name : path });
      if (hits.length >= MOST_HITS) return null;
    }
    return rest;
  });
  return hits.sort((a, b) => (a.file < b.file ? -1 : 1));
}
