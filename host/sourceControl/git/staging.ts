import { join } from "node:path";
import type { GitWriteAnswer } from "../../../contract";
import { recordWrite } from "../../disk/ownWrites";
import { GitFailure } from "../../system/git/GitFailure";
import { checkPaths, gitOnPaths } from "../../system/git/paths";
import { resolveName } from "../../system/git/resolveName";
import { findObstacle, notRestored } from "./findObstacle";
import { type Change, isUntracked, pathOf, readChanges } from "./readChanges";

/**
 * Stages the files. If one of the paths is another repository inside this one, git stages only a link to its commit.
 * The answer's summary then says so.
 */
export async function stage(root: string, paths: string[]): Promise<GitWriteAnswer> {
  checkPaths(paths);
  const listedAsNew = (await readChanges(root)).filter(isUntracked);
  const newPaths = new Set(listedAsNew.map(pathOf));
  const [created, known] = [true, false].map((isNew) => paths.filter((path) => newPaths.has(path) === isNew));
  // Files that git already tracks need "-u". Without it, "git add" fails for a tracked file in an ignored folder.
  await gitOnPaths(root, ["add", "-u"], known);
  await gitOnPaths(root, ["add"], created);
  const clones = paths.filter((path) => path.endsWith("/"));
  if (clones.length === 0) return {};
  return { summary: `Staged only as a link to its commit, without its files: ${clones.join(", ")}` };
}

/** The former paths of renamed files. A staged rename includes a deletion at the former path. */
const formerPathsOf = (changes: Change[]) =>
  changes.flatMap(({ origPath, indexStatus }) => (origPath && indexStatus === "R" ? [origPath] : []));

/** Unstages the files. Unlike `git restore --staged`, `git reset` also works before the first commit. */
export async function unstage(root: string, paths: string[]): Promise<GitWriteAnswer> {
  checkPaths(paths);
  const wanted = new Set(paths);
  const changes = (await readChanges(root)).filter(({ path }) => wanted.has(path));
  await gitOnPaths(root, ["reset", "-q"], [...paths, ...formerPathsOf(changes)]);
  return {};
}

/**
 * Stashes the files, which also restores them to the last commit. If git came to a file that it can't restore, it would
 * stop halfway. So all files are checked first.
 */
export async function stash(root: string, paths: string[]): Promise<GitWriteAnswer> {
  checkPaths(paths);
  const before = await resolveName(root, "refs/stash");
  const wanted = new Set(paths);
  const all = await readChanges(root);
  const listed = all.filter(({ path }) => wanted.has(path));
  const changes = listed.filter(({ isRepository }) => !isRepository);
  for (const change of changes) {
    const obstacle = await findObstacle(root, change);
    if (obstacle) throw new GitFailure("GIT_FAILED", obstacle);
  }
  const formerPaths = formerPathsOf(changes);
  const taken = formerPaths.find((former) =>
    all.some(({ path }) => path === former || path.startsWith(`${former}/`)),
  );
  if (taken) throw new GitFailure("GIT_FAILED", notRestored(taken));
  // Puts the former paths of renamed files back into git's index. Without this, `git stash push` would stop halfway.
  await gitOnPaths(root, ["reset", "-q"], formerPaths);
  const stashed = [...new Set(changes.map(pathOf))];
  const places = stashed.map((path) => join(root, path));
  await recordWrite(places, () => gitOnPaths(root, ["stash", "push", "-u"], [...stashed, ...formerPaths]));
  const left = new Set((await readChanges(root)).map(pathOf));
  const count = stashed.filter((path) => !left.has(path)).length;
  if (count === 0 && (await resolveName(root, "refs/stash")) === before)
    throw new GitFailure("NOTHING_TO_STASH");
  const what = count === 1 ? "file" : "files";
  const lines = [
    `Stashed ${count} ${what}. "git stash pop" in a terminal brings back what was stashed last.`,
  ];
  const leftAlone = listed.filter(({ path, isRepository }) => isRepository || left.has(path));
  if (leftAlone.length > 0) lines.push(`Not stashed: ${leftAlone.map(pathOf).join(", ")}`);
  return { summary: lines.join("\n") };
}
