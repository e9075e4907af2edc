import { createHash } from "node:crypto";
import { readdir, stat } from "node:fs/promises";
import { join, posix } from "node:path";
import type { GitHead, GitOperation, GitRepoInfo } from "../../../contract";
import { resolveName } from "../../system/git/resolveName";
import { runGit } from "../../system/git/runGit";
import type { Repository } from "./repository";

const LOCAL = "refs/heads/";
const NAMESPACES = ["refs/heads", "refs/remotes", "refs/tags"];

interface Head extends GitHead, Pick<GitRepoInfo, "branches" | "upstream"> {
  upstreamSha: string | null;
  /**
   * the folders in .git that hold the branches and tags; a folder's timestamp changes when one of its branches or tags
   * does
   */
  refFolders: string[];
}

/**
 * Files in .git that exist during an operation. Rebase comes first, since the files of other operations can exist
 * during a rebase too.
 */
const MARKS: [name: string, operation: GitOperation][] = [
  ["rebase-merge", "rebase"],
  ["rebase-apply", "rebase"],
  ["MERGE_HEAD", "merge"],
  ["CHERRY_PICK_HEAD", "cherry-pick"],
  ["REVERT_HEAD", "revert"],
];

export async function readBranch(root: string): Promise<string | null> {
  const ref = await runGit("unasked", root, ["symbolic-ref", "-q", "HEAD"], { accepts: [1] });
  return ref.trim().slice(LOCAL.length) || null;
}

/**
 * Reads all refs, which are the branches and tags. One command is enough, unless HEAD is detached or its branch has no
 * commits.
 */
async function readRefs(root: string) {
  const format = "--format=%(refname) %(objectname) %(upstream) %(upstream:short) %(HEAD)";
  const listed = await runGit("unasked", root, ["for-each-ref", format, ...NAMESPACES]);
  const refs = listed.split("\n").map((line) => line.split(" "));
  const branches = refs.flatMap(([ref]) => (ref.startsWith(LOCAL) ? [ref.slice(LOCAL.length)] : []));
  const [ref, sha, upstreamRef, upstream] = refs.find((fields) => fields[4] === "*") ?? [];
  return {
    branches,
    branch: ref ? ref.slice(LOCAL.length) : await readBranch(root),
    sha: sha ?? (await resolveName(root, "HEAD")),
    upstream: upstream || null,
    upstreamSha: refs.find(([name]) => name === upstreamRef)?.[1] ?? null,
    refsStamp: createHash("sha256").update(listed).digest("hex"),
    refFolders: foldersOf(refs.map(([name]) => name)),
  };
}

function foldersOf(refs: string[]): string[] {
  const folders = new Set(NAMESPACES);
  for (const ref of refs)
    for (
      let folder = posix.dirname(ref);
      folder !== "." && !folders.has(folder);
      folder = posix.dirname(folder)
    )
      folders.add(folder);
  return [...folders];
}

/** Reads the branches and the state of HEAD. This is fast even in huge repositories. */
export async function readHead({ root, gitDir }: Repository): Promise<Head> {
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
