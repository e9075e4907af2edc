import { existsSync } from "node:fs";
import { dirname, join } from "node:path";

/** A file with this name marks a folder of projects that the program makes for its own work, such as worktrees. */
export const OWN_FOLDER_MARK = ".vantre-session";

/**
 * Whether a project is the user's, and not one that the program made for its own work. Only the user's are listed as
 * recent and opened again at a start.
 */
export const isUsersProject = (folder: string): boolean =>
  !existsSync(join(dirname(folder), OWN_FOLDER_MARK));

/** Whether the path lies in a project that the program made for its own work, such as a routine's worktree. */
export function isInOwnFolder(path: string): boolean {
  const parent = dirname(path);
  return parent !== path && (!isUsersProject(path) || isInOwnFolder(parent));
}
