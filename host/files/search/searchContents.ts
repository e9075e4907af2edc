import { join } from "node:path";
import type { SearchHit } from "../../../contract";
import { ripgrep } from "./ripgrep";

export interface SearchQuery {
  root: string;
  text: string;
  caseSensitive?: boolean;
}

const MOST_HITS = 5000;
/** A longer line is shown from a little before its first match. */
const LONGEST_LINE = 2000;
const LEAD = 100;

/** The lines of the project's files that hold the text, or match it as a regular expression. */
export async function searchContents(
  { root, text, caseSensitive }: SearchQuery,
  isRegex: boolean,
): Promise<SearchHit[]> {
  const hits: SearchHit[] = [];
  const kind = isRegex ? ["--engine=auto"] : ["--fixed-strings"];
  const flags = [
    "--no-heading",
    "--line-number",
    "--column",
    caseSensitive ? "--case-sensitive" : "--ignore-case",
  ];

  await ripgrep(root, [...kind, ...flags, "--regexp", text, "--", "."], (output) => {
    let at = 0;
    while (hits.length < MOST_HITS) {
      const endOfPath = output.indexOf("\0", at);
      const end = endOfPath < 0 ? -1 : output.indexOf("\n", endOfPath);
      if (end < 0) return output.slice(at);
      const file = join(root, output.slice(at, endOfPath));
      const [, line, column, content] = output.slice(endOfPath + 1, end).match(/^(\d+):(\d+):(.*)$/s) ?? [];
      if (content !== undefined)
        hits.push({ file, line: Number(line), content: shorten(content, Number(column)) });
      at = end + 1;
    }
    return null;
  });
  return hits.sort((a, b) => (a.file < b.file ? -1 : a.file > b.file ? 1 : a.line - b.line));
}

function shorten(content: string, column: number): string {
  const line = content.replace(/\r$/, "");
  if (line.length <= LONGEST_LINE) return line;
  const start = Math.max(0, column - 1 - LEAD);
  return line.slice(start, start + LONGEST_LINE);
}
