import { isAbsolute } from "node:path";

/**
 * Refuses a path that isn't absolute, for whatever changes the disk. Such a path, the empty one too, would mean the
 * folder the host was started in.
 */
export function fullPath(path: string): string {
  if (!isAbsolute(path)) throw new Error(`A file is named by its full path, not by "${path}".`);
  return path;
}
