import { lstat, readdir } from "node:fs/promises";
import { join, posix } from "node:path";
import { encodePaths } from "../../system/git/pathBytes";
import type { Change } from "./readChanges";

/** Whether something else lies where a deleted file or its folder was. Git would remove it to bring the file back. */
async function isPlaceTaken(root: string, path: string): Promise<boolean> {
  const onDisk = (at: string) => encodePaths(join(root, at));
  const entry = (at: string) => lstat(onDisk(at)).catch(() => null);
  if ((await entry(path))?.isDirectory()) return (await readdir(onDisk(path))).length > 0;
  for (let folder = posix.dirname(path); folder !== "."; folder = posix.dirname(folder))
    if ((await entry(folder))?.isDirectory() === false) return true;
  return false;
}

export const notRestored = (path: string) => `${path} wasn't restored: other files are in its place.`;

/** Why a change can't be taken back, by a discard or a stash, without harm to something else. */
export async function findObstacle(root: string, change: Change): Promise<string | undefined> {
  const { kind, path, isRepository, worktreeStatus } = change;
  const formerPath = worktreeStatus === "R" && change.origPath;
  if (isRepository) return `${path} is a repository of its own and was left alone.`;
  const isFile = kind === "untracked" || worktreeStatus === "M";
  if (!isFile && (await isPlaceTaken(root, formerPath || path))) return notRestored(formerPath || path);
}
