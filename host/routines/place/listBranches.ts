/*
 * Asks Git for the local branches and the current one, with two commands that run side by side.
 */
import type { ProjectBranches } from "../../../contract";
import { runGit } from "../../system/git/runGit";

/** Throws if the folder isn't in a Git repository. */
export async function listBranches(project: string): Promise<ProjectBranches> {
  const [names, current] = await Promise.all([
    runGit("unasked", project, ["for-each-ref", "--format=%(refname:lstrip=2)", "refs/heads"]),
    runGit("unasked", project, ["branch", "--show-current"]),
  ]);
  // A final newline would leave an empty name. With a detached HEAD Git prints nothing, which
  // becomes null.
  return { branches: names.split("\n").filter(Boolean), current: current.trim() || null };
}
