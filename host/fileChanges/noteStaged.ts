import { existsSync } from "node:fs";
import { join } from "node:path";
import { firstUse } from "../channels/firstUse";
import { findRoot } from "./takeUpCommits";

const git = firstUse(async () => ({
  ...(await import("../system/git/runGit")),
  ...(await import("../system/git/paths")),
}));

/**
 * An agent's commands can stage what it has changed, as `git add` and `git mv` do. After a revert, the next commit would
 * still hold it. Call this before a revert, with files of the repositories that it concerns. The returned function
 * unstages the files that the revert has changed. What the user had staged before the agent's edits stays.
 */
export async function noteStaged(files: Iterable<string>): Promise<() => Promise<void>> {
  const roots = new Set(await Promise.all([...files].map((file) => findRoot(file))));
  const earlier = new Map<string, Map<string, State>>();
  for (const root of roots) if (root) earlier.set(root, await readStaged(root));
  return async () => {
    for (const [root, before] of earlier) {
      if (!before.size) continue;
      const now = await readStaged(root);
      const changed = [...before.keys()].filter((path) => {
        const state = now.get(path) ?? "as staged";
        return state !== "as staged" && state !== before.get(path);
      });
      await (await git()).gitOnPaths(root, ["reset", "-q"], changed, "unasked");
    }
  };
}

type State = "as staged" | "different" | "gone";

/** Lists the staged files, and how each of them is in its folder. */
async function readStaged(root: string): Promise<Map<string, State>> {
  const { runGit } = await git();
  const diff = (...args: string[]) => runGit("unasked", root, ["diff", "-z", "--no-renames", ...args]);
  const staged = [...(await diff("--cached", "--name-status")).matchAll(/(\w)\0([^\0]+)\0/g)];
  const different = new Set(staged.length ? (await diff("--name-only")).split("\0") : []);
  const stateOf = (status: string, path: string): State => {
    const exists = existsSync(join(root, path));
    if (status === "D") return exists ? "different" : "as staged";
    if (!exists) return "gone";
    return different.has(path) ? "different" : "as staged";
  };
  return new Map(staged.map(([, status, path]) => [path, stateOf(status, path)]));
}
