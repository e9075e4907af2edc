import { resolve } from "node:path";
import { encodingOfFile } from "../../disk/readFile";

/** Finds text that isn't UTF-8: the first byte of a character without the second, or the other way round. */
const NOT_UTF8 = "(?-u)(?:^|[\\x00-\\x7f])[\\x80-\\xbf]|[\\xc0-\\xff](?:$|[\\x00-\\x7f])";
/** Whether a regular expression can match letters beyond ASCII. An escaped dot can't. */
const BEYOND_ASCII = /[^\0-\x7f]|(?<!\\)\.|\[\^|\\[DSWPpw]/;

export interface TextSearch<Found> {
  folder: string;
  /** regular expressions */
  patterns: string[];
  /** Runs ripgrep with these options added, and returns what it finds in the accepted files. */
  search(options: string[], accepts: (path: string) => boolean): Promise<Found[]>;
  /** Returns the paths of the files that contain a match of a regular expression. */
  listFiles(pattern: string): Promise<string[]>;
  pathOf(found: Found): string;
  textOf(found: Found): string;
}

/**
 * Searches files in UTF-8 and in Windows-1252. Ripgrep reads all files in one encoding, so those in Windows-1252 are
 * searched on their own. This is only done if a pattern can match their letters, or if lines with such letters were
 * found.
 */
export async function inEveryEncoding<Found>(wanted: TextSearch<Found>): Promise<Found[]> {
  const { folder, patterns, search, listFiles, pathOf, textOf } = wanted;
  const found = await search([], () => true);
  if (!patterns.some((one) => BEYOND_ASCII.test(one)) && !found.some((one) => textOf(one).includes("\uFFFD")))
    return found;
  const others = new Set<string>();
  for (const path of await listFiles(NOT_UTF8)) {
    const encoding = await encodingOfFile(resolve(folder, path)).catch(() => undefined);
    if (encoding === "windows-1252") others.add(path);
  }
  if (!others.size) return found;
  const inOthers = await search(["--encoding=windows-1252"], (path) => others.has(path));
  return [...found.filter((one) => !others.has(pathOf(one))), ...inOthers];
}
