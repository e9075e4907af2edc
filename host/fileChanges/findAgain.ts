import { readdir } from "node:fs/promises";
import { dirname, join } from "node:path";
import { endsInTime } from "../async/endsInTime";
import { inPortions } from "../async/inPortions";
import { isInside } from "../disk/followLinks";
import { readIdentity } from "../disk/identityOf";
import type { Threads } from "../threads/threads";
import { moveRows } from "./moveRows";
import { nameOf, type Rename } from "./renames";
import { type ReviewedChat, unrevertedRows } from "./reviewedChat";
import { fileChangeTasks } from "./threadTasks";

/** A file that is no longer at its path. */
interface MissingFile {
  path: string;
  /** what `readIdentity` has returned for the file */
  identity: string;
}

export interface SearchedFolders {
  projects(): string[];
  /** the folder that holds those of the studio's projects */
  studioRoot: string;
}

/** In a very large project, the review goes on without its moved files after this time, and gets them back once they're found. */
const PATIENCE_MS = 3000;
const NONE: SearchedFolders = { projects: () => [], studioRoot: "" };

/** Finds out which files somebody has renamed, or moved to another folder of their project or the studio. */
export type FindAgain = (missing: readonly MissingFile[]) => Promise<Rename[]>;

/** Most renamed files are still in the same folder. Returns what is in these folders, by its identity. */
async function findNear(folders: ReadonlySet<string>): Promise<Map<string, string>> {
  const found = new Map<string, string>();
  for (const folder of folders) {
    const names = await readdir(folder).catch(() => []);
    const identities = await inPortions(names, (name) => readIdentity(join(folder, name)));
    for (const [index, identity] of identities.entries())
      if (identity) found.set(identity, join(folder, names[index]));
  }
  return found;
}

export function createFindAgain(
  threads: Threads,
  { projects, studioRoot }: SearchedFolders = NONE,
): FindAgain {
  /** Returns the innermost project that holds the file. A project that is gone was renamed, and is followed as a whole. */
  async function findProject(path: string): Promise<string | undefined> {
    const name = await nameOf(path);
    const holding = projects().filter((folder) => isInside(name, folder));
    for (const folder of holding.sort((a, b) => b.length - a.length))
      if (await readIdentity(folder)) return folder;
  }

  async function findFar(missing: readonly MissingFile[]): Promise<Map<string, string>> {
    const folders = await inPortions(missing, ({ path }) => findProject(path));
    const identities = missing.flatMap(({ identity }, index) => (folders[index] ? identity : []));
    if (!identities.length) return new Map();
    const tops = new Set([...folders.flatMap((folder) => folder ?? []), studioRoot]);
    return threads.run(fileChangeTasks.findFiles, identities, [...tops]).catch(() => new Map());
  }

  return async (missing) => {
    const near = await findNear(new Set(missing.map(({ path }) => dirname(path))));
    const left = missing.filter(({ identity }) => !near.has(identity));
    const far = left.length ? await findFar(left) : near;
    // Some programs move the old file away while they save a new one.
    const isBack = await inPortions(missing, ({ path }) => readIdentity(path));
    return missing.flatMap(({ path, identity }, index) => {
      const to = near.get(identity) ?? far.get(identity);
      return to && !isBack[index] ? [{ from: path, to }] : [];
    });
  };
}

/**
 * Makes the review follow its files that somebody has moved or renamed since it was last used, perhaps while Vantre wasn't
 * running. `tell` is called with what was found. A deleted file is sought only once.
 */
export async function followMoved(
  chat: ReviewedChat,
  findAgain: FindAgain,
  tell: (renamed: readonly Rename[]) => void,
): Promise<void> {
  // A command of the chat may have renamed the files. That is found out when it has ended.
  if (chat.runningCommands > 0) return;
  const rows = unrevertedRows(chat).filter((row) => !chat.beingWritten.has(row));
  const identities = await inPortions(rows, ({ filePath }) => readIdentity(filePath));
  const changed = rows.flatMap((row, index) => {
    const present = identities[index];
    return row.identity === present ? [] : [{ row, path: row.filePath, present }];
  });
  if (!changed.length) return;
  const missing = changed.flatMap(({ row: { identity }, path, present }) =>
    identity && !present ? [{ path, identity }] : [],
  );
  const search = missing.length ? findAgain(missing) : Promise.resolve([]);
  search.then(tell, () => {});
  const renamed = (await endsInTime(search, PATIENCE_MS)) ? await search : [];
  for (const rename of renamed) await moveRows(chat, rename, "others");
  // Many programs save by putting a new file in the old one's place.
  for (const { row, path, present } of changed) if (row.filePath === path) row.identity = present;
  await chat.snapshots.save();
  if (renamed.length) chat.changed();
}
