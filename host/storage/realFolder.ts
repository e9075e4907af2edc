import { realpathSync } from "node:fs";
import { resolve } from "node:path";

/**
 * Returns the same path for a folder, whichever path leads to it. Links are resolved, and upper and lower case are
 * corrected on disks that ignore them. If no folder exists at the path, it's only made absolute.
 */
export function realFolder(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
