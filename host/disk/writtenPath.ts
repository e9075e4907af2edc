import { realpathSync } from "node:fs";
import { basename, dirname, join, resolve } from "node:path";
import { fromHome } from "./fromHome";

/**
 * The absolute path for one that a user, a model or a program has written, in the one form that the host knows it by.
 * On Windows that has backslashes, git's bash writes C:\ as /c/ and addresses as /C:/, and there and on macOS any letters lead to a file.
 */
export function writtenPath(folder: string, written: string): string {
  const path = fromHome(written);
  if (process.platform === "linux") return resolve(folder, path);
  return inLettersOfDisk(
    resolve(folder, process.platform === "win32" ? path.replace(/^\/([a-z]):?(?=\/|$)/i, "$1:/") : path),
  );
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
