import { existsSync } from "node:fs";
import { dirname, join } from "node:path";

/** A file with this name marks a folder of projects that the program itself made, such as worktrees. */
export const OWN_FOLDER_MARK = ".vantre-session";

/** Whether a project is the user's, and not one that the program made. */
export const isUsersProject = (folder: string): boolean =>
  !existsSync(join(dirname(folder), OWN_FOLDER_MARK));

/** Whether the path lies in a project that the program made, such as a routine's worktree. */
export function isInOwnFolder(path: string): boolean {
  const parent = dirname(path);
  return parent !== path && (!isUsersProject(path) || isInOwnFolder(parent));
}
