import { join } from "node:path";
import type { GitDiscardAnswer } from "../../../contract";
import { recordWrite } from "../../disk/ownWrites";
import { GitFailure } from "../../system/git/GitFailure";
import { checkPaths, gitOnPaths } from "../../system/git/paths";
import { moveAllToTrash } from "../../system/trash/moveToTrash";
import { findObstacle } from "./findObstacle";
import { type Change, pathOf, readChanges } from "./readChanges";

/**
 * Gives changed files the text that they have in the last commit. A file that isn't in this commit gets its staged text
 * instead. No file is deleted.
 */
async function restore(root: string, changes: Change[]): Promise<void> {
  const lacking = changes.filter(({ isInHead }) => !isInHead);
  // Files in conflict have no staged text, and files that were only announced to git with `add -N` have none either.
  const hasStagedText = ({ kind, indexStatus }: Change) => kind === "tracked" && indexStatus !== ".";
  const inHead = changes.filter(({ isInHead }) => isInHead);
  // Files in conflict are unstaged first. Otherwise `git restore` would refuse those that the merged branch has
  // deleted.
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
 * Discards the changes that the user has selected: restores the files in `tracked`, and moves those in `untracked` to the
 * trash. If a file has been added to git or removed from it since the user saw the list, the file is left alone.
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

  const places = restored.map(({ path }) => join(root, path));
  await recordWrite(places, () => restore(root, restored));
  // If a .gitignore file has just been restored, git may ignore some of the new files again. Ignored files aren't
  // deleted.
  const now = restored.length > 0 ? await readChanges(root) : deleted;
  const isNew = new Set(now.filter(({ kind }) => kind === "untracked").map(pathOf));
  const undeleted = deleted.flatMap(({ path }) =>
    isNew.has(path) ? [] : `${path} is ignored again, and was left alone.`,
  );
  const toTrash = deleted.flatMap(({ path }) => (isNew.has(path) ? join(root, path) : []));
  for (const { message } of await moveAllToTrash(toTrash)) undeleted.push(message);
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
