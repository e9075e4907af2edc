import { join, posix } from "node:path";
import { createPause } from "../async/createPause";
import { isInside } from "../disk/followLinks";
import { movedPath, type Rename, renameOfFolder } from "../fileChanges/renames";
import { pathInGit } from "../system/git/pathInGit";
import { gitOnPaths } from "../system/git/paths";
import { runGit } from "../system/git/runGit";
import { type Change, isUntracked, pathOf } from "./git/readChanges";

/** An empty file is like any other empty one, so it doesn't count as renamed. */
const LIST_RENAMES = ["diff", "HEAD", "-M", "--no-rename-empty", "--diff-filter=R", "--name-status", "-z"];

/** Git finds no renames among untracked files, so `newFiles` are announced to it meanwhile. */
async function listRenames(root: string, newFiles: string[]): Promise<Rename[]> {
  try {
    await gitOnPaths(root, ["add", "-N"], newFiles, "unasked");
    const listed = await runGit("unasked", root, LIST_RENAMES);
    return [...listed.matchAll(/R\d+\0([^\0]+)\0([^\0]+)\0/g)].map(([, from, to]) => ({ from, to }));
  } finally {
    await gitOnPaths(root, ["reset", "-q"], newFiles, "unasked");
  }
}

/**
 * If files in `own` were renamed, returns their old and new paths, and those of all files that were renamed with the
 * same folder. A commit of only some of them would break the project for others.
 */
export async function findRenamedWith(
  own: ReadonlySet<string>,
  root: string,
  changes: Change[],
): Promise<string[][]> {
  const gone = changes
    .flatMap(({ path, origPath, isInHead, indexStatus, worktreeStatus }) =>
      isInHead && (indexStatus === "D" || worktreeStatus === "D") ? path : (origPath ?? []),
    )
    .map((path) => join(root, path));
  if (gone.length === 0) return [];
  const newFiles = changes.filter((change) => isUntracked(change) && !change.isRepository).map(pathOf);
  // Most renamed files keep their name or their folder. A small file may have little in common with the old one once it's
  // edited. If its folder was renamed, the files beside it show that too.
  const partsOf = (path: string) => [posix.dirname(path), posix.basename(path)];
  const parts = new Set([...own].flatMap(partsOf));
  const compared = newFiles.filter((path) => partsOf(path).some((part) => parts.has(part)));
  const changed = new Set(changes.map(pathOf));
  const found: string[][][] = [];
  const seen = new Set<string>();
  const pause = createPause();
  for (const { from, to } of await listRenames(root, compared)) {
    if (seen.has(from)) continue;
    await pause();
    const rename = renameOfFolder({ from: join(root, from), to: join(root, to) });
    const pairs = gone
      .filter((path) => isInside(path, rename.from))
      .map((path) => [path, movedPath(path, rename)].map((place) => pathInGit(root, place)))
      .filter(([, present]) => changed.has(present));
    for (const [former] of pairs) seen.add(former);
    if (pairs.some((pair) => pair.some((path) => own.has(path)))) found.push(pairs);
  }
  return found.flat();
}
