import type { GitRepoInfo } from "../../../contract";
import { readGit } from "./readGit";
import { readHead } from "./readHead";
import type { Repository } from "./repository";

export async function readRepoInfo(repository: Repository): Promise<GitRepoInfo> {
  const { root } = repository;
  const { sha, ...head } = await readHead(repository);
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
    ahead,
    behind,
  };
}
