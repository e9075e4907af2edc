import { readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import type { GitHead, GitOperation } from "../../../contract";
import type { Repository } from "./repository";
import { runGit } from "./runGit";

/** A rebase that stopped at a commit has the marks of other operations too, so it comes first. */
const MARKS: [name: string, operation: GitOperation][] = [
  ["rebase-merge", "rebase"],
  ["rebase-apply", "rebase"],
  ["MERGE_HEAD", "merge"],
  ["CHERRY_PICK_HEAD", "cherry-pick"],
  ["REVERT_HEAD", "revert"],
];

/** The commit that one of our own names stands for, or null. */
export const resolveName = async (root: string, name: "HEAD" | "@{upstream}" | "refs/stash") =>
  (await runGit(root, ["rev-parse", "-q", "--verify", name], { accepts: [1, 128] })).trim() || null;

export async function readBranch(root: string): Promise<string | null> {
  const ref = await runGit(root, ["symbolic-ref", "-q", "HEAD"], { accepts: [1] });
  return ref.trim().replace(/^refs\/heads\//, "") || null;
}

/** Cheap whatever the repository's size: it looks at no file of the working tree and at no commit. */
export async function readHead({ root, gitDir }: Repository): Promise<GitHead> {
  const [branch, sha, upstreamSha, index, names] = await Promise.all([
    readBranch(root),
    resolveName(root, "HEAD"),
    resolveName(root, "@{upstream}"),
    stat(join(gitDir, "index")).catch(() => null),
    readdir(gitDir),
  ]);
  return {
    branch,
    sha,
    upstreamSha,
    indexStamp: index ? `${index.mtimeMs}:${index.size}` : "",
    inProgressOperation: MARKS.find(([name]) => names.includes(name))?.[1] ?? null,
  };
}
