import { existsSync } from "node:fs";
import { join } from "node:path";
import { gitOnPaths } from "../system/git/paths";
import { runGit } from "../system/git/runGit";
import { findRoots } from "./repositories";

/**
 * Files can be staged with an agent's changes, by the user or by a command such as `git add` or `git mv`. After a revert,
 * the next commit would still hold these changes. Call this before a revert, with files of the repositories that it
 * concerns. The returned function then stages what the revert has left of the files, or unstages them if that can't be.
 */
export async function noteStaged(files: ReadonlySet<string>): Promise<() => Promise<void>> {
  const earlier = new Map<string, Map<string, State>>();
  for (const root of await findRoots(files)) earlier.set(root, await readStaged(root));
  return async () => {
    for (const [root, before] of earlier) {
      if (!before.size) continue;
      const now = await readStaged(root);
      const isAsStaged = (states: Map<string, State>, path: string) =>
        (states.get(path) ?? "as staged") === "as staged";
      const different = [...before.keys()].filter((path) => !isAsStaged(now, path));
      // The user may have staged only some of their own changes. That stays, unless the file has no changes any more.
      const isInPart = different.some((path) => !isAsStaged(before, path));
      const changed = new Set(isInPart ? await listDifferent(root, "HEAD") : []);
      // After `git mv a b`, an agent can have made a new file in the place of `a`.
      const isBack = (path: string) => now.get(path) === "restored" && files.has(join(root, path));
      const stale = different.filter(
        (path) => isAsStaged(before, path) || !changed.has(path) || isBack(path),
      );
      const filtered = await listFiltered(root, stale);
      const isUnstaged = (path: string) => now.get(path) === "restored" || filtered.includes(path);
      const left = stale.filter((path) => !isUnstaged(path));
      await gitOnPaths(root, ["reset", "-q"], stale.filter(isUnstaged), "unasked");
      await gitOnPaths(root, ["add", "-A"], left, "unasked");
    }
  };
}

const diff = (root: string, ...args: string[]) =>
  runGit("unasked", root, ["diff", "-z", "--no-renames", ...args]);

const listDifferent = async (root: string, ...from: string[]) =>
  (await diff(root, "--name-only", ...from)).split("\0");

/**
 * Returns those of the files that a program changes when they're staged, for example to encrypt them. They can't be staged
 * here, since the program may only run if the user has asked for it.
 */
async function listFiltered(root: string, paths: readonly string[]): Promise<string[]> {
  if (!paths.length) return [];
  const call = { input: paths.join("\0") };
  const listed = await runGit("unasked", root, ["check-attr", "-z", "--stdin", "filter"], call);
  const found = [...listed.matchAll(/([^\0]+)\0filter\0([^\0]+)\0/g)];
  return found.flatMap(([, path, filter]) => (filter === "unspecified" ? [] : path));
}

/** How a staged file is in its folder. "restored" means that its deletion is staged, but it's there. */
type State = "as staged" | "different" | "restored";

async function readStaged(root: string): Promise<Map<string, State>> {
  const staged = [...(await diff(root, "--cached", "--name-status")).matchAll(/(\w)\0([^\0]+)\0/g)];
  const different = new Set(staged.length ? await listDifferent(root) : []);
  const stateOf = (status: string, path: string): State => {
    if (status === "D") return existsSync(join(root, path)) ? "restored" : "as staged";
    return different.has(path) ? "different" : "as staged";
  };
  return new Map(staged.map(([, status, path]) => [path, stateOf(status, path)]));
}
