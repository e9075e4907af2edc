import type { GitWriteAnswer } from "../../../contract";
import { GitFailure } from "./GitFailure";
import { isUnmerged, pathOf, readChanges } from "./readChanges";
import { readBranch, resolveName } from "./readHead";
import { LONG_LIMIT_MS, runGit } from "./runGit";

export const readRemotes = async (root: string): Promise<string[]> =>
  (await runGit(root, ["remote"])).split("\n").filter(Boolean);

const isSet = async (root: string, key: string): Promise<boolean> =>
  (await runGit(root, ["config", "--get", key], { accepts: [1] })) !== "";

const askRemote = (root: string, args: string[]) =>
  runGit(root, args, { limitMs: LONG_LIMIT_MS }).catch((error: GitFailure) => {
    throw error.code === "GIT_FAILED" ? new GitFailure("REMOTE_FAILED", error.message) : error;
  });

/** A branch's first push makes its upstream. Where it isn't clear which, git says so itself. */
export async function push(root: string): Promise<GitWriteAnswer> {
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

async function refuseConflicts(root: string): Promise<void> {
  const conflicts = (await readChanges(root)).filter(isUnmerged);
  if (conflicts.length > 0) throw new GitFailure("CONFLICTS", conflicts.map(pathOf).join(", "));
}

/** Merges, unless the user's settings choose: without a choice git refuses branches that have diverged. */
export async function pull(root: string): Promise<GitWriteAnswer> {
  const [branch, before] = await Promise.all([readBranch(root), resolveName(root, "HEAD")]);
  const keys = ["pull.rebase", "pull.ff", `branch.${branch}.rebase`];
  const isChosen = (await Promise.all(keys.map((key) => isSet(root, key)))).includes(true);
  // Putting an automatic stash back can end in conflicts, too, and git then reports success.
  await askRemote(root, ["pull", "--no-edit", ...(isChosen ? [] : ["--no-rebase"])]).finally(() =>
    refuseConflicts(root),
  );
  const hasMoved = before !== (await resolveName(root, "HEAD"));
  return { summary: hasMoved ? `Pulled into ${branch}.` : "Already up to date." };
}

export async function fetchRemote(root: string): Promise<GitWriteAnswer> {
  await askRemote(root, ["fetch"]);
  return {};
}
