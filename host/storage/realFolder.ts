import { realpathSync } from "node:fs";
import { resolve } from "node:path";

/**
 * The one name of a project's folder, for every path that leads to it: through links, or in other letters where
 * the disk doesn't tell them apart. What is kept by project is kept under this name. A folder that isn't there
 * keeps the path it was given.
 */
export function realFolder(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
