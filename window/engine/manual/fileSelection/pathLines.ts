import { extractFilePathsFromText } from "../../../context";

const LIST_MARK = /^\s*(?:[-*>•●○▪▫➣➤]|\d+[.)])\s*/;
const QUOTES = /^["'`]+|["'`]+$/g;
const NEVER_IN_PATHS = /[<>"|?*]/;

/** Reads the path in a line, without list marks and quotes. Returns "" if the line can't be a path. */
export function readPathLine(line: string): string {
  const path = line.trim().replace(LIST_MARK, "").replace(QUOTES, "").trim();
  return NEVER_IN_PATHS.test(path) ? "" : path;
}

export const withoutPathLines = (text: string): string =>
  text
    .split(/\r?\n/)
    .filter((line) => !isPathLine(line))
    .join("\n");

function isPathLine(line: string): boolean {
  if (extractFilePathsFromText(line).length > 0) return true;
  const path = readPathLine(line);
  if (!path || /[.!?;,]$/.test(path)) return false;
  return path.includes("/") || /\.\w+$/.test(path) || !/\s/.test(path);
}
