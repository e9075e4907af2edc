import { existsSync } from "node:fs";
import { dirname, join } from "node:path";

/**
 * The program makes some projects itself, such as a copy of the user's project in which a routine (a task at set times)
 * can run. The folder above such a project contains a file with this name.
 */
export const OWN_FOLDER_MARK = ".vantre-session";

/** Whether the user made this project, and not the program. */
export const isUsersProject = (folder: string): boolean =>
  !existsSync(join(dirname(folder), OWN_FOLDER_MARK));

/** Whether the path lies in a project that the program made, such as a routine's worktree. */
export function isInOwnFolder(path: string): boolean {
  const parent = dirname(path);
  return parent !== path && (!isUsersProject(path) || isInOwnFolder(parent));
}
