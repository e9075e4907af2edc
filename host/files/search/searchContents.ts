/*
 * Searches the lines of a folder's files for a text or a regular expression and returns the hits
 * in order of file and line. Ripgrep's output comes in pieces: complete records become hits, and
 * an unfinished one is handed back to be put before the next piece. The search may run again for
 * files in Windows-1252, so the joined hits are sorted and cut once more.
 */
import { join } from "node:path";
import { MOST_SEARCH_HITS, type SearchHit } from "../../../contract";
import { inEveryEncoding } from "./inEveryEncoding";
import { ripgrep } from "./ripgrep";
import { byPlace, searchInOrder } from "./searchInOrder";

export interface SearchQuery {
  root: string;
  text: string;
  caseSensitive?: boolean;
}

/** A longer line is cut to this many characters, beginning `LEAD` characters before its first match. */
const LONGEST_LINE = 2000;
const LEAD = 100;

export async function searchContents(
  { root, text, caseSensitive }: SearchQuery,
  isRegex: boolean,
): Promise<SearchHit[]> {
  const kind = isRegex ? ["--engine=auto"] : ["--fixed-strings"];
  const flags = [
    "--no-heading",
    "--with-filename",
    "--line-number",
    "--column",
    caseSensitive ? "--case-sensitive" : "--ignore-case",
  ];
  const args = [...kind, ...flags, "--regexp", text, "--"];

  // The options must come before the arguments, which end with "--": ripgrep takes whatever
  // follows that for a path.
  const search = (options: string[] = [], files = ["."]) =>
    searchInOrder(root, [...options, ...args, ...files], MOST_SEARCH_HITS.lines, (output, add) => {
      let at = 0;
      for (;;) {
        const endOfPath = output.indexOf("\0", at);
        // The line's end is only looked for after the NUL, since a path can contain a line break
        // itself.
        const end = endOfPath < 0 ? -1 : output.indexOf("\n", endOfPath);
        if (end < 0) return output.slice(at);
        const file = join(root, output.slice(at, endOfPath));
        const [, line, column, content] = output.slice(endOfPath + 1, end).match(/^(\d+):(\d+):(.*)$/s) ?? [];
        if (
          content !== undefined &&
          !add({ file, line: Number(line), content: shorten(content, Number(column)) })
        )
          return null;
        at = end + 1;
      }
    });
  const hits = await inEveryEncoding({
    folder: root,
    // As a regular expression, a text would match more than itself.
    patterns: [isRegex ? text : text.replaceAll(/[.\\[]/g, "")],
    most: MOST_SEARCH_HITS.lines,
    search,
    async listFiles(pattern) {
      const files: string[] = [];
      const take = (output: string) => {
        const paths = output.split("\0");
        // The last part is a path whose NUL hasn't arrived yet, or empty if the piece ends with
        // one.
        const rest = paths.pop() ?? "";
        files.push(...paths);
        return rest;
      };
      await ripgrep(root, ["--files-with-matches", "--regexp", pattern, "--", "."], () => take);
      return files;
    },
    pathOf: ({ file }) => file,
    textOf: ({ content }) => content,
  });
  // One hit above the limit is kept, so that the caller can tell that there are more.
  return hits.sort(byPlace).slice(0, MOST_SEARCH_HITS.lines + 1);
}

/** `column` is where the match begins, in bytes. */
function shorten(content: string, column: number): string {
  const line = content.replace(/\r$/, "");
  if (line.length <= LONGEST_LINE) return line;
  // For column 10,001 after 5000 letters of two bytes, this gives 5000, so the cut begins at 4900.
  const before = Buffer.from(line).toString("utf8", 0, column - 1).length;
  const start = Math.max(0, before - LEAD);
  return line.slice(start, start + LONGEST_LINE);
}
