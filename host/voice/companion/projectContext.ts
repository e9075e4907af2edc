/*
 * Describes a project folder by its manifests, its stack and its recent git activity, or returns
 * undefined if the path isn't a directory.
 */
import { stat } from "node:fs/promises";
import type { ProjectFindings } from "../../../contract";
import { runGit } from "../../system/git/runGit";
import { readManifests, stackOf } from "../profile/readManifests";

export async function readProjectContext(root: string): Promise<ProjectFindings | undefined> {
  if (!(await stat(root).catch(() => undefined))?.isDirectory()) return undefined;
  // A failed git command counts as empty output, which ends as a null branch or an empty list.
  const git = (...args: string[]) => runGit("unasked", root, args).catch(() => "");
  const [manifests, branch, subjects] = await Promise.all([
    readManifests(root),
    git("branch", "--show-current"),
    git("log", "-5", "--format=%<(120,trunc)%s"),
  ]);
  const recentActivity = subjects.split("\n").flatMap((line) => line.trim() || []);
  return { stack: stackOf(manifests), branch: branch.trim() || null, manifests, recentActivity };
}
