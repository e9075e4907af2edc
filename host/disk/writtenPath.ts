import { realpathSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { fromHome } from "./fromHome";

/**
 * Converts a path to the system's own form. Windows paths may have the quotes that Explorer adds, or begin with Git
 * Bash's /c/ or the /C:/ of URLs.
 */
export const inFormOfSystem = (path: string): string =>
  process.platform === "win32"
    ? path
        .replace(/^"(.*)"$/, "$1")
        // To Windows, "C:" alone means the current folder on drive C, and not the drive's root.
        .replace(/^[a-z]:$/i, "$&/")
        .replace(/^\/([a-z]):?(\/|$)/i, (_all, disk: string) => `${disk.toUpperCase()}:/`)
        .replaceAll("/", "\\")
    : path;

/**
 * Returns the absolute path for a path that a user or a model has written. macOS and Windows ignore the case of file
 * names. There, the result has the capital and small letters that the name has on the disk, so that each file has only
 * one path.
 */
export function writtenPath(folder: string, written: string): string {
  const path = fromHome(written);
  if (process.platform === "linux") return resolve(folder, path);
  return inLettersOfDisk(resolve(folder, inFormOfSystem(path)));
}

/** On macOS, an accented letter can be stored as one character or as two. Both count as the same letter. */
const plain = (path: string) => path.normalize().toLowerCase();

/** Returns the path with the letters that it has on the disk. Links in it aren't followed. */
function inLettersOfDisk(path: string): string {
  try {
    const real = realpathSync.native(path);
    if (plain(real) === plain(path)) return real;
  } catch {
    // The path doesn't exist yet.
  }
  const folder = dirname(path);
  return folder === path ? path : join(inLettersOfDisk(folder), basename(path));
}
