/*
 * Makes a commit from the source control panel and remembers, per repository root, which commit
 * that was. The message and the changes are checked first, so bad input, conflicts or an empty
 * commit end in a `GitFailure` before git's index is touched. `isCommittedByHand` later compares
 * against the remembered commit.
 */
import type { CommitOptions, GitWriteAnswer } from "../../../contract";
import { GitFailure } from "../../system/git/GitFailure";
import { gitOnPaths } from "../../system/git/paths";
import { resolveName } from "../../system/git/resolveName";
import { LONG_LIMIT_MS, runGit } from "../../system/git/runGit";
import {
  isRenamedInTree,
  isStaged,
  isTracked,
  isUnmerged,
  type PresentPath,
  pathOf,
  readChangesWithRenames,
} from "./readChanges";

export const LONGEST_COMMIT_MESSAGE = 5000;

/**
 * Held in memory only. A root whose HEAD couldn't be resolved has null here, which matches no
 * `sha`.
 */
const latestByHand = new Map<string, string | null>();

/** Whether this is the commit that the user last made in Vantre's source control panel. */
export const isCommittedByHand = (root: string, sha: string): boolean => latestByHand.get(root) === sha;

export async function commit(
  root: string,
  message: string,
  options: CommitOptions | undefined,
  presentPath: PresentPath,
): Promise<GitWriteAnswer> {
  if (typeof message !== "string" || !message.trim()) throw new GitFailure("BAD_ARGS");
  if (message.length > LONGEST_COMMIT_MESSAGE) throw new GitFailure("MESSAGE_TOO_LONG");
  const changes = await readChangesWithRenames(root, presentPath);
  const conflicts = changes.filter(isUnmerged);
  if (conflicts.length > 0) throw new GitFailure("CONFLICTS", conflicts.map(pathOf).join(", "));
  // A file renamed in the tree needs no test of its own here: its old path is also listed, as a
  // tracked deletion.
  if (!changes.some(options?.stageAll ? isTracked : isStaged)) throw new GitFailure("NOTHING_TO_DO");
  const args = ["commit", "-q", "--file=-", ...(options?.stageAll ? ["-a"] : [])];
  // For "-a", a renamed file is only a deleted one.
  const renamed = options?.stageAll ? changes.filter(isRenamedInTree).map(pathOf) : [];
  try {
    await gitOnPaths(root, ["add"], renamed);
    await runGit("asked", root, args, { input: message, limitMs: LONG_LIMIT_MS });
  } catch (error) {
    // Unstages the renamed files again after a failed commit. An error from this reset is dropped,
    // so the caller sees the one that stopped the commit.
    await gitOnPaths(root, ["reset", "-q"], renamed, "unasked").catch(() => {});
    throw error;
  }
  latestByHand.set(root, await resolveName(root, "HEAD"));
  const summary = await runGit("unasked", root, [
    "log",
    "-1",
    "--no-show-signature",
    "--format=Committed %h: %s",
  ]);
  return { summary: summary.trim() };
}
