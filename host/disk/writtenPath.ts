import { realpathSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { fromHome } from "./fromHome";

/**
 * A path in the system's own form. On Windows, it gets backslashes, loses the quotes in which the Explorer copies
 * paths, and begins with C:\ instead of Git Bash's /c/ or the /C:/ of addresses.
 */
export const inFormOfSystem = (path: string): string =>
  process.platform === "win32"
    ? path
        .replace(/^"(.*)"$/, "$1")
        .replace(/^\/([a-z]):?(\/|$)/i, (_all, disk: string) => `${disk.toUpperCase()}:/`)
        .replaceAll("/", "\\")
    : path;

/**
 * Makes a path absolute that a user, a model or a program has written. On Windows and macOS, where capitals and small
 * letters lead to the same file, it's spelt as on the disk, so that each file has one path.
 */
export function writtenPath(folder: string, written: string): string {
  const path = fromHome(written);
  if (process.platform === "linux") return resolve(folder, path);
  return inLettersOfDisk(resolve(folder, inFormOfSystem(path)));
}

/** The path with its capitals and small letters as on the disk. Links in it aren't followed. */
function inLettersOfDisk(path: string): string {
  try {
    const real = realpathSync.native(path);
    if (real.toLowerCase() === path.toLowerCase()) return real;
  } catch {
    // It isn't there yet.
  }
  const folder = dirname(path);
  return folder === path ? path : join(inLettersOfDisk(folder), basename(path));
}
