import { lstat, readdir } from "node:fs/promises";
import { join, posix } from "node:path";
import type { Change } from "./readChanges";

/** Whether other files now lie where a deleted file was. To restore that file, Git would delete them. */
async function isPlaceTaken(root: string, path: string): Promise<boolean> {
  const entry = (at: string) => lstat(join(root, at)).catch(() => null);
  if ((await entry(path))?.isDirectory()) return (await readdir(join(root, path))).length > 0;
  for (let folder = posix.dirname(path); folder !== "."; folder = posix.dirname(folder))
    if ((await entry(folder))?.isDirectory() === false) return true;
  return false;
}

export const notRestored = (path: string) => `${path} wasn't restored: other files are in its place.`;

/** If discarding or stashing this change would do harm, this returns the reason. Otherwise it returns undefined. */
export async function findObstacle(root: string, change: Change): Promise<string | undefined> {
  const { kind, path, isRepository, worktreeStatus } = change;
  const formerPath = worktreeStatus === "R" && change.origPath;
  if (isRepository) return `${path} is a repository of its own and was left alone.`;
  const isFile = kind === "untracked" || worktreeStatus === "M";
  if (!isFile && (await isPlaceTaken(root, formerPath || path))) return notRestored(formerPath || path);
}
