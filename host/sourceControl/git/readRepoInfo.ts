import type { GitRepoInfo } from "../../../contract";
import { runGit } from "../../system/git/runGit";
import { readHead } from "./readHead";
import type { Repository } from "./repository";

export async function readRepoInfo(repository: Repository): Promise<GitRepoInfo> {
  const { root } = repository;
  const { sha, upstreamSha, refFolders: _, ...head } = await readHead(repository);
  const { upstream } = head;
  const count = async (...commits: string[]) =>
    (await runGit("unasked", root, ["rev-list", "--count", ...commits])).split("\t").map(Number);
  // `ahead` is the number of commits that aren't pushed yet. Normally these are the commits that the upstream branch
  // lacks. If the upstream branch doesn't exist yet, they are the commits that no remote branch has.
  const [ahead, behind = 0] =
    !sha || !upstream || sha === upstreamSha
      ? [0]
      : await (upstreamSha
          ? count("--left-right", `${sha}...${upstreamSha}`)
          : count(sha, "--not", "--remotes"));
  return {
    ...head,
    root,
    head: sha,
    detached: head.branch === null,
    ahead,
    behind,
  };
}
