import { realpathSync } from "node:fs";
import { resolve } from "node:path";

/**
 * The one path of a folder, whichever path leads to it: through links, or with other capitals where the disk ignores
 * them. For a folder that doesn't exist, it's the given path, made absolute.
 */
export function realFolder(path: string): string {
  try {
    return realpathSync.native(path);
  } catch {
    return resolve(path);
  }
}
