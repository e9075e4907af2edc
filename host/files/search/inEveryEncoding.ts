import { resolve } from "node:path";
import { encodingOfFile } from "../../disk/readFile";

/** Finds text that isn't UTF-8: the first byte of a character without the second, or the other way round. */
const NOT_UTF8 = "(?-u)(?:^|[\\x00-\\x7f])[\\x80-\\xbf]|[\\xc0-\\xff](?:$|[\\x00-\\x7f])";
/** Whether a regular expression can match letters beyond ASCII. An escaped dot can't. */
const BEYOND_ASCII = /[^\0-\x7f]|(?<!\\)\.|\[\^|\\[DSWPpw]/;

/** A command can't name any number of files. */
const MOST_FILES_AT_ONCE = 100;

export interface TextSearch<Found> {
  folder: string;
  /** regular expressions */
  patterns: string[];
  /** how many hits are wanted */
  most: number;
  /** Runs ripgrep with these options added, in these files or, without them, everywhere. */
  search(options?: string[], files?: string[]): Promise<Found[]>;
  /** Returns the paths of the files that contain a match of a regular expression. */
  listFiles(pattern: string): Promise<string[]>;
  pathOf(found: Found): string;
  textOf(found: Found): string;
}

/**
 * Searches files in UTF-8 and in Windows-1252. Ripgrep reads all files in one encoding, so those in Windows-1252 are
 * searched on their own. This is only done if a pattern can match their letters and more hits are wanted, or if lines
 * with such letters were found.
 */
export async function inEveryEncoding<Found>(wanted: TextSearch<Found>): Promise<Found[]> {
  const { folder, patterns, most, search, listFiles, pathOf, textOf } = wanted;
  const found = await search();
  const isDone = found.length >= most || !patterns.some((one) => BEYOND_ASCII.test(one));
  if (isDone && !found.some((one) => textOf(one).includes("\uFFFD"))) return found;
  const others = new Map<string, string>();
  for (const path of await listFiles(NOT_UTF8)) {
    const file = resolve(folder, path);
    if ((await encodingOfFile(file).catch(() => undefined)) === "windows-1252") others.set(file, path);
  }
  const hits = found.filter((one) => !others.has(resolve(folder, pathOf(one))));
  const files = [...others.values()];
  while (files.length && hits.length <= most)
    hits.push(...(await search(["--encoding=windows-1252"], files.splice(0, MOST_FILES_AT_ONCE))));
  return hits;
}
