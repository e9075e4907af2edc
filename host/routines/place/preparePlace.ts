import { stat } from "node:fs/promises";
import { hostText, ROUTINE_FAILURE_MESSAGES, type Routine, type RunConfigSnapshot } from "../../../contract";
import { GitFailure } from "../../system/git/GitFailure";
import { RunFailure } from "../run/outcome";
import { listBranches } from "./listBranches";
import type { Worktrees } from "./worktrees";

export type Place = RunConfigSnapshot & { target_project: string };

/**
 * A routine is a task that an agent does at set times. This chooses where one of its runs works: in the project or in a
 * new git worktree. If the worktree can't be made, the run fails, so that the project stays untouched.
 */
export async function preparePlace(
  routine: Routine,
  runId: string,
  project: string | null,
  worktrees: Worktrees,
): Promise<Place> {
  const { target_branch: wanted, use_worktree } = routine;
  if (!project) throw new RunFailure(ROUTINE_FAILURE_MESSAGES.worktreeNoProject);
  if (!(await stat(project).catch(() => null))?.isDirectory())
    throw new RunFailure(hostText("runFolderGone", { folder: project }));
  const inProject = { target_project: project, target_branch: wanted, use_worktree: false };
  if (!use_worktree && !wanted) return inProject;

  const { branches, current } = await listBranches(project).catch(failWithGit);
  if (!use_worktree && wanted === current) return inProject;
  if (wanted && !branches.includes(wanted))
    throw new RunFailure(hostText("runBranchGone", { branch: wanted }));
  const { folder, branch } = await worktrees.add(routine, runId, project, wanted).catch(failWithGit);
  return { target_project: folder, target_branch: branch, use_worktree: true, project };
}

function failWithGit(cause: unknown): never {
  const reason =
    cause instanceof GitFailure && cause.code === "GIT_MISSING" ? "worktreesUnavailable" : "workspaceFailed";
  throw new RunFailure(ROUTINE_FAILURE_MESSAGES[reason], { cause });
}
