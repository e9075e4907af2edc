import { existsSync } from "node:fs";
import { dirname, join } from "node:path";

/** Lies in each folder that the program made for work of its own. */
export const OWN_FOLDER_MARK = ".vantre-session";

/**
 * The one place that says which folders are projects of the user's. A window may show another one, but it's
 * no recent project, isn't opened again at a start, and no routine works in it.
 */
export const isUsersProject = (folder: string): boolean =>
  !existsSync(join(dirname(folder), OWN_FOLDER_MARK));

/** Whether the path lies in such a folder of the program's, as the files of a routine's worktree do. */
export function isInOwnFolder(path: string): boolean {
  const parent = dirname(path);
  return parent !== path && (!isUsersProject(path) || isInOwnFolder(parent));
}
