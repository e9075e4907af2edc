import { unlink } from "node:fs/promises";
import { join } from "node:path";
import type { GitDiscardAnswer } from "../../../contract";
import { GitFailure } from "../../system/git/GitFailure";
import { findObstacle } from "./findObstacle";
import { checkPaths, gitOnPaths } from "./paths";
import { type Change, pathOf, readChanges } from "./readChanges";

/**
 * Brings changed files back to the last commit. Files that aren't in this commit get their staged text, and are never
 * deleted.
 */
async function restore(root: string, changes: Change[]): Promise<void> {
  const lacking = changes.filter(({ isInHead }) => !isInHead);
  // The index has no text of a file in conflict, or of one that was only added with `add -N`.
  const hasStagedText = ({ kind, indexStatus }: Change) => kind === "tracked" && indexStatus !== ".";
  const inHead = changes.filter(({ isInHead }) => isInHead);
  // Files in conflict are unstaged first, since `restore` refuses those that the merged branch has deleted.
  const toUnstage = changes.filter(
    (change) => change.kind === "unmerged" || (!change.isInHead && !hasStagedText(change)),
  );
  const formerPaths = lacking.flatMap(({ worktreeStatus, origPath }) =>
    worktreeStatus === "R" && origPath ? [origPath] : [],
  );
  await gitOnPaths(root, ["reset", "-q"], toUnstage.map(pathOf));
  await gitOnPaths(root, ["restore", "--source=HEAD", "--staged", "--worktree"], inHead.map(pathOf));
  const fromIndex = [...lacking.filter(hasStagedText).map(pathOf), ...formerPaths];
  await gitOnPaths(root, ["restore", "--worktree"], fromIndex);
}

/**
 * Restores `tracked` files and deletes `untracked` ones. A file that has changed from one kind to the other meanwhile
 * is left alone.
 */
export async function discard(
  root: string,
  tracked: string[],
  untracked: string[],
): Promise<GitDiscardAnswer> {
  checkPaths([...tracked, ...untracked]);
  const [toRestore, toDelete] = [new Set(tracked), new Set(untracked)];
  const targets = (await readChanges(root)).filter(({ kind, path }) =>
    (kind === "untracked" ? toDelete : toRestore).has(path),
  );
  if (targets.length === 0) throw new GitFailure("NOTHING_TO_DO");

  const restored: Change[] = [];
  const deleted: Change[] = [];
  const remarks: string[] = [];
  for (const change of targets) {
    const obstacle = await findObstacle(root, change);
    if (obstacle) remarks.push(obstacle);
    else (change.kind === "untracked" ? deleted : restored).push(change);
  }

  await restore(root, restored);
  // A restored .gitignore file can cover some of the new files. Those aren't deleted.
  const now = restored.length > 0 ? await readChanges(root) : deleted;
  const isNew = new Set(now.filter(({ kind }) => kind === "untracked").map(pathOf));
  const undeleted: string[] = [];
  for (const { path } of deleted)
    if (!isNew.has(path)) undeleted.push(`${path} is ignored again, and was left alone.`);
    else await unlink(join(root, path)).catch((error) => undeleted.push(error.message));
  if (
    restored.length > 0 &&
    remarks.length === 0 &&
    undeleted.length > 0 &&
    undeleted.length === deleted.length
  )
    throw new GitFailure("PARTIAL_WRITE", undeleted.join("\n"));

  const discarded = restored.length + deleted.length - undeleted.length;
  remarks.push(...undeleted);
  if (discarded === 0) throw new GitFailure("GIT_FAILED", remarks.join("\n"));
  for (const { path } of restored)
    if (isNew.has(path)) remarks.push(`${path} isn't in the last commit, and stays as a new file.`);
  return { discarded, remarks };
}
