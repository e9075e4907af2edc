import { existsSync } from "node:fs";
import { join, posix } from "node:path";
import { firstUse } from "../channels/firstUse";
import { pathInGit } from "../system/git/pathInGit";
import { findRoot } from "./takeUpCommits";

const git = firstUse(async () => ({
  ...(await import("../system/git/runGit")),
  ...(await import("../system/git/paths")),
}));

/**
 * Commands such as `git mv` and `git rm` also stage what they do, so the next commit would still hold it after a revert.
 * Call this when a revert has made files appear or vanish. `places` are these files, or folders that hold them. Of what is
 * staged there, this unstages new files that are gone and deletions of files that are there.
 */
export async function unstageReverted(places: readonly string[]): Promise<void> {
  const roots = new Set(await Promise.all(places.map((place) => findRoot(place))));
  for (const root of roots) {
    if (!root) continue;
    const { runGit, gitOnPaths } = await git();
    const names = new Set(places.map((place) => pathInGit(root, place)));
    const isInPlaces = (path: string): boolean =>
      names.has(path) || (path !== "." && isInPlaces(posix.dirname(path)));
    const args = ["diff", "--cached", "--name-status", "-z", "--no-renames"];
    const staged = [...(await runGit("unasked", root, args)).matchAll(/(\w)\0([^\0]+)\0/g)];
    const untrue = staged.flatMap(([, status, path]) =>
      isInPlaces(path) && status === (existsSync(join(root, path)) ? "D" : "A") ? path : [],
    );
    await gitOnPaths(root, ["reset", "-q"], untrue, "unasked");
  }
}
