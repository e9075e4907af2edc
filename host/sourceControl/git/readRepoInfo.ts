import type { GitRepoInfo } from "../../../contract";
import { readGit } from "./readGit";
import { readHead } from "./readHead";
import type { Repository } from "./repository";

export async function readRepoInfo(repository: Repository): Promise<GitRepoInfo> {
  const { root } = repository;
  const format = "--format=%(refname:lstrip=2) %(upstream:short)";
  const [{ sha, ...head }, refs] = await Promise.all([
    readHead(repository),
    readGit(root, ["for-each-ref", format, "refs/heads"]),
  ]);
  const branches = refs
    .split("\n")
    .filter(Boolean)
    .map((line) => line.split(" "));
  const differs = sha && head.upstreamSha && sha !== head.upstreamSha;
  const counts = differs
    ? await readGit(root, ["rev-list", "--left-right", "--count", `${sha}...${head.upstreamSha}`])
    : "0\t0";
  const [ahead, behind] = counts.split("\t").map(Number);
  return {
    ...head,
    root,
    head: sha,
    detached: head.branch === null,
    branches: branches.map(([name]) => name),
    upstream: branches.find(([name]) => name === head.branch)?.[1] || null,
    ahead,
    behind,
  };
}
