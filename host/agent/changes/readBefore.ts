import type { Stats } from "node:fs";
import { readFile } from "node:fs/promises";
import { isInside } from "../../disk/followLinks";
import type { NamedFolders } from "./namedFolders";
import { type Scan, type State, toState } from "./scanFiles";

interface ReadFile {
  state: State;
  content: Buffer;
}

/**
 * So much is read before a command: first the files that it names, then the smallest. A single larger file is left out,
 * also if the command has made it: it's a film or the like, and would take seconds to read.
 */
export const MOST_BYTES = 100_000_000;
/** So long after a command, the files needn't be read again for the next one. */
const KEEP_READ_MS = 60_000;

/**
 * Whether a file lies in the cloud only, for example in OneDrive. It would be downloaded if it were read. Some disks also
 * tell of tiny files that they take no space.
 */
const isInCloud = ({ blocks, size }: Stats): boolean => blocks === 0 && size > 4096;

/**
 * The returned function reads what files hold before a command. Of those outside the project, only named ones are
 * downloaded.
 */
export function createReadBefore() {
  /** The files that were last read, by their path. */
  let lastRead = new Map<string, ReadFile>();
  let forgetRead: NodeJS.Timeout | undefined;

  return async (folder: string, files: Scan["stats"], { isNamed }: NamedFolders) => {
    const read: typeof lastRead = new Map();
    let room = MOST_BYTES;
    const isNear = ([path, stats]: [string, Stats]) =>
      !isInCloud(stats) || isInside(path, folder) || isNamed(path);
    const near = [...files].filter(isNear);
    const fits = near.reduce((sum, [, { size }]) => sum + size, 0) <= room;
    const inOrder = near.map(([path, stats]) => ({
      path,
      stats,
      // Named files come first, unless a single one is too large anyway.
      rank: !fits && isNamed(path) ? stats.size - MOST_BYTES : stats.size,
    }));
    for (const { path, stats } of inOrder.sort((a, b) => a.rank - b.rank)) {
      room -= stats.size;
      if (room < 0) break;
      const state = toState(stats);
      const known = lastRead.get(path);
      // If this fails, another program has locked the file, so the command can't write it either.
      const content = known?.state === state ? known.content : await readFile(path).catch(() => null);
      if (content) read.set(path, { state, content });
    }
    lastRead = read;
    clearTimeout(forgetRead);
    forgetRead = setTimeout(() => {
      lastRead = new Map();
    }, KEEP_READ_MS).unref();
    return read;
  };
}
