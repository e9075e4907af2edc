import { getPathSeparator } from "../../../core";

const LIST_ITEM = String.raw`^[ \t]*(?:[-*]|\d+[.)])[^\S\n]+`;
const PLAIN_PATHS = new RegExp(String.raw`${LIST_ITEM}([\w./-]+\.\w+)`, "gm");
const QUOTED_PATHS = new RegExp(`${LIST_ITEM}\`([^\`\\n]*?\\.\\w+)\``, "gm");

/** The file paths that an answer lists, one on each line, plain or in backquotes. */
export function extractFilePathsFromText(text: string): string[] {
  const found = [PLAIN_PATHS, QUOTED_PATHS].flatMap((pattern) =>
    [...text.matchAll(pattern)].map(([, path]) => path.replace(/[\\/]/g, getPathSeparator())),
  );
  return [...new Set(found)];
}
