import { realpathSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { fromHome } from "./fromHome";

/**
 * Windows has backslashes, and its Explorer copies a path in quotes. For its C:\, Git's bash writes /c/, and addresses
 * have /C:/.
 */
export const inFormOfSystem = (path: string): string =>
  process.platform === "win32"
    ? path
        .replace(/^"(.*)"$/, "$1")
        .replace(/^\/([a-z]):?(\/|$)/i, (_all, disk: string) => `${disk.toUpperCase()}:/`)
        .replaceAll("/", "\\")
    : path;

/**
 * The absolute path for one that a user, a model or a program has written, in the one form that the host knows it by.
 * On Windows and macOS, capitals and small letters lead to the same file.
 */
export function writtenPath(folder: string, written: string): string {
  const path = fromHome(written);
  if (process.platform === "linux") return resolve(folder, path);
  return inLettersOfDisk(resolve(folder, inFormOfSystem(path)));
}

/** Links stay as they are named. */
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
