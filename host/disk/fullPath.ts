import { isAbsolute } from "node:path";

/**
 * Returns the path, or throws an error if it's relative. A relative or empty path would lead into the folder in which
 * Vantre was started.
 */
export function fullPath(path: string): string {
  if (!isAbsolute(path)) throw new Error(`A file is named by its full path, not by "${path}".`);
  return path;
}
