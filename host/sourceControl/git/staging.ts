import type { GitWriteAnswer } from "../../../contract";
import { GitFailure } from "./GitFailure";
import { checkPaths, gitOnPaths } from "./paths";
import { readChanges } from "./readChanges";
import { resolveName } from "./readHead";

export async function stage(root: string, paths: string[]): Promise<GitWriteAnswer> {
  checkPaths(paths);
  await gitOnPaths(root, ["add", "-A"], paths);
  return {};
}

/** `reset` works before the first commit too. A rename's other half is the deletion of its former path. */
export async function unstage(root: string, paths: string[]): Promise<GitWriteAnswer> {
  checkPaths(paths);
  const wanted = new Set(paths);
  const formerPaths = (await readChanges(root)).flatMap(({ path, origPath, indexStatus }) =>
    wanted.has(path) && origPath && indexStatus === "R" ? [origPath] : [],
  );
  await gitOnPaths(root, ["reset", "-q"], [...paths, ...formerPaths]);
  return {};
}

/** git counts having nothing to stash as a success. */
export async function stash(root: string, paths: string[]): Promise<GitWriteAnswer> {
  checkPaths(paths);
  const before = await resolveName(root, "refs/stash");
  const changed = new Set((await readChanges(root)).map(({ path }) => path));
  const stashed = paths.filter((path) => changed.has(path));
  await gitOnPaths(root, ["stash", "push", "-u"], stashed);
  const left = new Set((await readChanges(root)).map(({ path }) => path));
  const count = stashed.filter((path) => !left.has(path)).length;
  if (count === 0 && (await resolveName(root, "refs/stash")) === before)
    throw new GitFailure("NOTHING_TO_STASH");
  return { summary: `Stashed ${count} ${count === 1 ? "file" : "files"}.` };
}
