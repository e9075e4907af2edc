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

/** Matches git's message that it didn't push a branch, because the remote has commits that are missing here. */
const IS_BEHIND = /^ ! \[rejected\].*\((fetch first|non-fast-forward)\)$/m;

/** Matches git's message that the repository has no remote. */
const HAS_NO_REMOTE = /^fatal: No configured push destination/m;

const askRemote = (root: string, args: string[]) =>
  runGit("asked", root, args, { limitMs: LONG_LIMIT_MS }).catch(({ code, message }: GitFailure) => {
    if (code !== "GIT_FAILED" || HAS_NO_REMOTE.test(message)) throw new GitFailure(code, message);
    throw IS_BEHIND.test(message) ? new GitFailure("REMOTE_AHEAD") : new GitFailure("REMOTE_FAILED", message);
  });

/** Pushes the current branch. The first push of a branch also sets its upstream. */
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

/**
 * Throws if there are conflicts after a pull. Git can stash the user's changes during the pull and restore them
 * afterwards. If that leads to conflicts, git still reports success.
 */
async function refuseConflicts(root: string): Promise<void> {
  const conflicts = (await readChanges(root)).filter(isUnmerged);
  if (conflicts.length > 0) throw new GitFailure("CONFLICTS", conflicts.map(pathOf).join(", "));
}

/**
 * Undoes a merge that was stopped halfway, since its changes could otherwise stay staged. An unfinished rebase isn't
 * undone: the user sees it in the source control panel and decides.
 */
async function takeMergeBack(repository: Repository): Promise<void> {
  const { inProgressOperation } = await readHead(repository);
  if (inProgressOperation && inProgressOperation !== "merge") return;
  await afterStop(() => runGit("asked", repository.root, ["reset", "-q", "--merge"]));
}

/**
 * Fetches the remote's new commits and merges them into the current branch. `git pull` would do both, but it refuses if
 * the branches have diverged and the user's settings don't say how to join them.
 */
export async function pull(repository: Repository): Promise<GitWriteAnswer> {
  const { root } = repository;
  const asked = await readBranch(root);
  await askRemote(root, ["fetch"]);
  // All changes to a repository are made one after another, in this queue. The fetch isn't part of it, so a slow
  // download delays no other change.
  return inWriteQueue(repository, async () => {
    const { branch, sha: before, upstreamSha, inProgressOperation } = await readHead(repository);
    // If the user switched branches during the fetch, the fetched commits don't belong to this branch.
    if (branch !== asked)
      throw new GitFailure("GIT_FAILED", "Another branch was checked out meanwhile. Nothing was merged.");
    const keys = ["pull.rebase", "pull.ff", `branch.${branch}.rebase`, "submodule.recurse"];
    const isChosen = (await Promise.all(keys.map((key) => isSet(root, key)))).includes(true);
    // If the user has chosen one of these settings, `git pull` is used, since only it follows them all. Without an
    // upstream, `git pull` is used for its error message, which tells the user what to do.
    const join = isChosen || !upstreamSha ? ["pull", "--no-edit"] : ["merge", "--no-edit", "FETCH_HEAD"];
    // If the user had staged changes before the merge, a stopped merge isn't undone, since the staged changes would be
    // lost too.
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
