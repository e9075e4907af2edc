import { readdir, stat } from "node:fs/promises";
import { join } from "node:path";
import type { GitHead, GitOperation, GitRepoInfo } from "../../../contract";
import type { Repository } from "./repository";
import { runGit } from "./runGit";

const LOCAL = "refs/heads/";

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
  (await runGit("unasked", root, ["rev-parse", "-q", "--verify", name], { accepts: [1, 128] })).trim() ||
  null;

export async function readBranch(root: string): Promise<string | null> {
  const ref = await runGit("unasked", root, ["symbolic-ref", "-q", "HEAD"], { accepts: [1] });
  return ref.trim().slice(LOCAL.length) || null;
}

/** All of them with one command; only a detached HEAD and a branch without commits take more. */
async function readRefs(root: string) {
  const format = "--format=%(refname) %(objectname) %(upstream) %(upstream:short) %(HEAD)";
  const listed = await runGit("unasked", root, ["for-each-ref", format, "refs/heads", "refs/remotes"]);
  const refs = listed.split("\n").map((line) => line.split(" "));
  const branches = refs.flatMap(([ref]) => (ref.startsWith(LOCAL) ? [ref.slice(LOCAL.length)] : []));
  const [ref, sha, upstreamRef, upstream] = refs.find((fields) => fields[4] === "*") ?? [];
  return {
    branches,
    branch: ref ? ref.slice(LOCAL.length) : await readBranch(root),
    sha: sha ?? (await resolveName(root, "HEAD")),
    upstream: upstream || null,
    upstreamSha: refs.find(([name]) => name === upstreamRef)?.[1] ?? null,
  };
}

/** Cheap whatever the repository's size: it looks at no file of the working tree and walks no history. */
export async function readHead({
  root,
  gitDir,
}: Repository): Promise<GitHead & Pick<GitRepoInfo, "branches" | "upstream">> {
  const [refs, index, names] = await Promise.all([
    readRefs(root),
    stat(join(gitDir, "index")).catch(() => null),
    readdir(gitDir),
  ]);
  return {
    ...refs,
    indexStamp: index ? `${index.mtimeMs}:${index.size}` : "",
    inProgressOperation: MARKS.find(([name]) => names.includes(name))?.[1] ?? null,
  };
}
