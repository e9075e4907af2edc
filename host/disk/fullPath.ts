import { isAbsolute } from "node:path";

/** Refuses relative paths. Even an empty one would lead into the folder where the host was started. */
export function fullPath(path: string): string {
  if (!isAbsolute(path)) throw new Error(`A file is named by its full path, not by "${path}".`);
  return path;
}
