import { realpathSync } from "node:fs";
import { resolve } from "node:path";

/** Returns a folder's path without links, and with capital letters as they are on the disk. */
export function realFolder(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
