import { realpathSync } from "node:fs";
import { resolve } from "node:path";

/**
 * Returns a folder's real path, whichever path leads to it. Links are resolved, and on disks that ignore upper and
 * lower case, the letters are corrected. If no folder exists at the path, it's only made absolute.
 */
export function realFolder(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
