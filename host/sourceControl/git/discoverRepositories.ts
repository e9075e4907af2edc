/*
 * Searches a folder's subfolders for git repositories, then reads the branch and number of changes
 * of each. The search runs in parallel, while the reading goes in small batches in path order.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import type { GitRepository } from "../../../contract";
import { readChanges } from "./readChanges";
import { readBranch } from "./readHead";

/**
 * The start folder has depth 0, so `a/b/c` is still checked for `.git`, but `a/b/c/d` is never
 * reached.
 */
const DEPTH = 3;
const AT_ONCE = 4;

async function findBelow(folder: string, relativePath: string, depth: number): Promise<string[]> {
  const entries = await readdir(join(folder, relativePath), { withFileTypes: true }).catch(() => []);
  // `.git` may be a folder or a file, as in a worktree. The search stops here, so repositories
  // nested inside this one aren't listed.
  if (relativePath && entries.some(({ name }) => name === ".git")) return [relativePath];
  if (depth === DEPTH) return [];
  const found = await Promise.all(
    entries
      .filter((entry) => entry.isDirectory() && entry.name[0] !== "." && entry.name !== "node_modules")
      .map(({ name }) => findBelow(folder, relativePath ? `${relativePath}/${name}` : name, depth + 1)),
  );
  return found.flat();
}

/** The repositories in the subfolders of a folder that isn't a repository itself. */
export async function discoverRepositories(folder: string): Promise<GitRepository[]> {
  const paths = (await findBelow(folder, "", 0)).sort((a, b) => a.localeCompare(b));
  const describe = async (relativePath: string): Promise<GitRepository> => {
    const root = join(folder, relativePath);
    const [branch, changes] = await Promise.all([
      readBranch(root).catch(() => null),
      readChanges(root).catch(() => null),
    ]);
    // A count of null means that the changes couldn't be read, while 0 means there are none.
    return { root, relativePath, branch, changeCount: changes?.length ?? null };
  };
  const repositories: GitRepository[] = [];
  for (let at = 0; at < paths.length; at += AT_ONCE)
    repositories.push(...(await Promise.all(paths.slice(at, at + AT_ONCE).map(describe))));
  return repositories;
}
