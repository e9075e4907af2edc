import { realpathSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { fromHome } from "./fromHome";

/**
 * Converts a path to the system's own form. On Windows, it gets backslashes, loses the quotes that Explorer adds to
 * copied paths, and begins with C:\ instead of Git Bash's /c/ or the /C:/ of URLs.
 */
export const inFormOfSystem = (path: string): string =>
  process.platform === "win32"
    ? path
        .replace(/^"(.*)"$/, "$1")
        .replace(/^\/([a-z]):?(\/|$)/i, (_all, disk: string) => `${disk.toUpperCase()}:/`)
        .replaceAll("/", "\\")
    : path;

/**
 * Makes a path absolute that a user, a model or a program has written. Windows and macOS ignore case. There the path
 * gets the case that it has on the disk, so that each file has only one path.
 */
export function writtenPath(folder: string, written: string): string {
  const path = fromHome(written);
  if (process.platform === "linux") return resolve(folder, path);
  return inLettersOfDisk(resolve(folder, inFormOfSystem(path)));
}

/** Returns the path with the case that it has on the disk. Links in it aren't followed. */
function inLettersOfDisk(path: string): string {
  try {
    const real = realpathSync.native(path);
    if (real.toLowerCase() === path.toLowerCase()) return real;
  } catch {
    // The path doesn't exist yet.
  }
  const folder = dirname(path);
  return folder === path ? path : join(inLettersOfDisk(folder), basename(path));
}
