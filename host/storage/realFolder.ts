import { realpathSync } from "node:fs";
import { resolve } from "node:path";

/** Returns a folder's real path: links are followed, and upper and lower case are corrected. */
export function realFolder(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
