import type { GitWriteAnswer } from "../../../contract";
import { GitFailure } from "../../system/git/GitFailure";
import { resolveName } from "../../system/git/resolveName";
import { LONG_LIMIT_MS, runGit } from "../../system/git/runGit";
import { afterStop } from "../../system/git/stoppable";
import { isStaged, isUnmerged, pathOf, readChanges } from "./readChanges";
import { readBranch, readHead } from "./readHead";
import { inWriteQueue, type Repository } from "./repository";

export const readRemotes = async (root: string): Promise<string[]> =>
  (await runGit("unasked", root, ["remote"])).split("\n").filter(Boolean);

const isSet = async (root: string, key: string): Promise<boolean> =>
  (await runGit("unasked", root, ["config", "--get", key], { accepts: [1] })) !== "";

/** How git marks a branch that it didn't push because the remote has commits that are missing here. */
const IS_BEHIND = /^ ! \[rejected\].*\((fetch first|non-fast-forward)\)$/m;

const askRemote = (root: string, args: string[]) =>
  runGit("asked", root, args, { limitMs: LONG_LIMIT_MS }).catch(({ code, message }: GitFailure) => {
    if (code !== "GIT_FAILED") throw new GitFailure(code, message);
    throw IS_BEHIND.test(message) ? new GitFailure("REMOTE_AHEAD") : new GitFailure("REMOTE_FAILED", message);
  });

/** Pushes the current branch. Its first push also sets the upstream. */
export async function push({ root }: Pick<Repository, "root">): Promise<GitWriteAnswer> {
  const [branch, remotes, before] = await Promise.all([
    readBranch(root),
    readRemotes(root),
    resolveName(root, "@{upstream}"),
  ]);
  const remote = remotes.length === 1 ? remotes[0] : remotes.find((name) => name === "origin");
  const isFirst = branch && remote && !(await isSet(root, `branch.${branch}.merge`));
  await askRemote(root, ["push", ...(isFirst ? ["--set-upstream", "--", remote, "HEAD"] : [])]);
  const wasThere = !isFirst && before === (await resolveName(root, "HEAD"));
  return { summary: wasThere ? "Everything up-to-date." : `Pushed ${branch ?? "HEAD"}.` };
}

/** Throws on conflicts. Git reports success even if the user's automatically stashed changes conflict with the pull. */
async function refuseConflicts(root: string): Promise<void> {
  const conflicts = (await readChanges(root)).filter(isUnmerged);
  if (conflicts.length > 0) throw new GitFailure("CONFLICTS", conflicts.map(pathOf).join(", "));
}

/**
 * Undoes an interrupted merge, whose changes could otherwise stay staged. An unfinished rebase is left to the user, who
 * sees it in the source control panel.
 */
async function takeMergeBack(repository: Repository): Promise<void> {
  const { inProgressOperation } = await readHead(repository);
  if (inProgressOperation && inProgressOperation !== "merge") return;
  await afterStop(() => runGit("asked", repository.root, ["reset", "-q", "--merge"]));
}

/**
 * Fetches and merges. This isn't always done by `git pull`, which refuses diverged branches unless the user has set how
 * to join them.
 */
export async function pull(repository: Repository): Promise<GitWriteAnswer> {
  const { root } = repository;
  const asked = await readBranch(root);
  await askRemote(root, ["fetch"]);
  // Only the merge waits in this queue, so that a long fetch doesn't delay local changes.
  return inWriteQueue(repository, async () => {
    const { branch, sha: before, upstreamSha, inProgressOperation } = await readHead(repository);
    // If the user switched branches during the fetch, the fetched commits don't belong to this branch.
    if (branch !== asked)
      throw new GitFailure("GIT_FAILED", "Another branch was checked out meanwhile. Nothing was merged.");
    const keys = ["pull.rebase", "pull.ff", `branch.${branch}.rebase`, "submodule.recurse"];
    const isChosen = (await Promise.all(keys.map((key) => isSet(root, key)))).includes(true);
    // Only `git pull` follows all those settings. Without an upstream, its error tells the user what to do.
    const join = isChosen || !upstreamSha ? ["pull", "--no-edit"] : ["merge", "--no-edit", "FETCH_HEAD"];
    // Undoing a merge would also undo what the user had staged before it.
    const hadStaged = (await readChanges(root)).some(isStaged);
    await runGit("asked", root, join, { limitMs: LONG_LIMIT_MS })
      .catch(async (error: GitFailure) => {
        const isBrokenOff = error.code === "STOPPED" || error.code === "TIMEOUT";
        if (isBrokenOff && !hadStaged && !inProgressOperation) await takeMergeBack(repository);
        throw error;
      })
      .finally(() => refuseConflicts(root));
    const hasMoved = before !== (await resolveName(root, "HEAD"));
    return { summary: hasMoved ? `Pulled into ${branch}.` : "Already up to date." };
  });
}

export async function fetchRemote({ root }: Repository): Promise<GitWriteAnswer> {
  await askRemote(root, ["fetch"]);
  return {};
}
