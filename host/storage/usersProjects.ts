import { existsSync } from "node:fs";
import { dirname, join } from "node:path";

/**
 * The program makes some projects itself. For example, it copies the user's project, so that a routine (a task at set
 * times) can run in the copy. The folder above such a project contains a file with this name.
 */
export const OWN_FOLDER_MARK = ".vantre-session";

export const isUsersProject = (folder: string): boolean =>
  !existsSync(join(dirname(folder), OWN_FOLDER_MARK));

/** Whether the path lies in a project that the program made. */
export function isInOwnFolder(path: string): boolean {
  const parent = dirname(path);
  return parent !== path && (!isUsersProject(path) || isInOwnFolder(parent));
}
