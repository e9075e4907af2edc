import { lstat, realpath } from "node:fs/promises";
import { join } from "node:path";
import { readSettings, runGit } from "../../system/git/runGit";
import { literal } from "./paths";

interface Submodule {
  path: string;
  /** the kind of changes that git's settings say to ignore */
  ignored?: string;
}

const isThere = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  );

/** The submodules that are in the repository's index and have been fetched. */
async function findSubmodules(root: string): Promise<Submodule[]> {
  if (!(await isThere(join(root, ".gitmodules")))) return [];
  const [listed, settings] = await Promise.all([
    runGit("unasked", root, ["config", "-f", ".gitmodules", "--list", "-z"]),
    readSettings(root),
  ]);
  const values = new Map(settings.map(({ name, value }) => [name, value]));
  const own = new Map(listed.split("\0").map((line) => line.split(/\n(.*)/s) as [string, string]));
  const submodules = [...own].flatMap(([name, path]): Submodule[] => {
    const ignore = name.replace(/\.path$/, ".ignore");
    const ignored = values.get(ignore) ?? own.get(ignore) ?? values.get("diff.ignoresubmodules");
    return /^submodule\..*\.path$/s.test(name) ? [{ path, ignored }] : [];
  });
  if (submodules.length === 0) return [];
  const paths = submodules.map(({ path }) => literal(path));
  const index = await runGit("unasked", root, ["ls-files", "--stage", "-z", "--", ...paths]);
  const folder = await realpath(root);
  const isOwn = async ({ path }: Submodule) =>
    index.includes(`\t${path}\0`) &&
    // In a folder without a repository of its own, git would answer for the outer one.
    (await isThere(join(root, path, ".git"))) &&
    // Links are left out, since one could lead back here, and the search would never end.
    (await realpath(join(root, path))) === join(folder, path);
  const areOwn = await Promise.all(submodules.map(isOwn));
  return submodules.filter((_submodule, place) => areOwn[place]);
}

/**
 * The submodules with uncommitted changes. Each is checked by a call of its own, because git's own search would run
 * the programs that their settings name.
 */
export async function findChangedSubmodules(root: string): Promise<string[]> {
  async function isChanged({ path, ignored = "none" }: Submodule): Promise<boolean> {
    if (ignored === "all" || ignored === "dirty") return false;
    const folder = join(root, path);
    const args = ["status", "--porcelain", "-z", ...(ignored === "untracked" ? ["-uno"] : [])];
    const status = await runGit("unasked", folder, args, { env: { GIT_CEILING_DIRECTORIES: root } });
    return status !== "" || (await findChangedSubmodules(folder)).length > 0;
  }
  const submodules = await findSubmodules(root);
  const changed = await Promise.all(submodules.map((one) => isChanged(one).catch(() => false)));
  return submodules.filter((_submodule, place) => changed[place]).map(({ path }) => path);
}
