import { readFile, stat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { readPlace } from "../system/git/automaticCommits";

/** The folder of the repository that a file lies in. `roots` keeps the answer for each folder that was looked at. */
export function findRoot(
  filePath: string,
  roots = new Map<string, Promise<string | undefined>>(),
): Promise<string | undefined> {
  const folder = dirname(filePath);
  const root =
    roots.get(folder) ??
    stat(join(folder, ".git")).then(
      () => folder,
      () => (dirname(folder) === folder ? undefined : findRoot(folder, roots)),
    );
  roots.set(folder, root);
  return root;
}

/** The folders of all repositories that these files lie in. */
export async function findRoots(files: Iterable<string>): Promise<string[]> {
  const known = new Map<string, Promise<string | undefined>>();
  const roots = await Promise.all(Array.from(files, (file) => findRoot(file, known)));
  return [...new Set(roots.flatMap((root) => root ?? []))];
}

/** Git's log. Each commit changes it. In a worktree or submodule, `.git` is a file that names Git's own folder. */
export async function findLog(root: string): Promise<string> {
  const path = join(root, ".git");
  const [, elsewhere] = /^gitdir: (.+)/.exec(await readFile(path, "utf8").catch(() => "")) ?? [];
  return join(elsewhere ? resolve(root, elsewhere) : path, "logs", "HEAD");
}

const heads = new Map<string, { stamp: string; head: Promise<string | null> }>();

/** The repository's latest commit, as a place in Git's log. Git is only asked again when its log has changed. */
export async function readHeadOf(root: string): Promise<string | null> {
  const log = await findLog(root);
  // Before the first commit, there is no log. But each commit also changes Git's folder.
  const { size, mtimeMs } = await stat(log).catch(() => stat(dirname(dirname(log))));
  const stamp = `${size} ${mtimeMs}`;
  const known = heads.get(root);
  if (known?.stamp === stamp) return known.head;
  const head = readPlace(root);
  heads.set(root, { stamp, head });
  head.catch(() => heads.delete(root));
  return head;
}

/** The latest commit of the file's repository, as a place in Git's log; null without a repository or a commit. */
export async function headOf(filePath: string): Promise<string | null> {
  const root = await findRoot(filePath);
  return root ? readHeadOf(root).catch(() => null) : null;
}
