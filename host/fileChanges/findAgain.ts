import { dirname } from "node:path";
import { inPortions } from "../async/inPortions";
import { isInside } from "../disk/followLinks";
import { readIdentity } from "../disk/identityOf";
import type { Threads } from "../threads/threads";
import type { Rename } from "./createRenames";
import { moveRows } from "./followRenames";
import { nameOf } from "./placeOf";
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

const NONE: SearchedFolders = { projects: () => [], studioRoot: "" };

/** Finds out which files somebody has renamed, or moved to another folder of their project or the studio. */
export type FindAgain = (missing: readonly MissingFile[]) => Promise<Rename[]>;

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

  return async (missing) => {
    const placed = await inPortions(missing, async (file) => ({
      ...file,
      project: await findProject(file.path),
    }));
    const sought = placed.flatMap(({ project, ...file }) => (project ? { ...file, project } : []));
    if (!sought.length) return [];
    // Most renamed files are still in the same folder.
    const tops = new Set([
      ...sought.map(({ path }) => dirname(path)),
      ...sought.map(({ project }) => project),
      studioRoot,
    ]);
    const identities = sought.map(({ identity }) => identity);
    const found = await threads
      .run(fileChangeTasks.findFiles, identities, [...tops])
      .catch(() => new Map<string, string>());
    // Some programs move the old file away while they save a new one.
    const isBack = await inPortions(sought, ({ path }) => readIdentity(path));
    return sought.flatMap(({ path, identity }, index) => {
      const to = found.get(identity);
      return to && !isBack[index] ? [{ from: path, to }] : [];
    });
  };
}

/**
 * Makes the review follow its files that somebody has moved or renamed since it was last used, perhaps while Vantre wasn't
 * running. Returns these renames. A deleted file is sought only once.
 */
export async function followMoved(chat: ReviewedChat, findAgain: FindAgain): Promise<Rename[]> {
  // A command of the chat may have renamed the files. That is found out when it has ended.
  if (chat.runningCommands > 0) return [];
  const rows = unrevertedRows(chat).filter((row) => !chat.beingWritten.has(row));
  const identities = await inPortions(rows, ({ filePath }) => readIdentity(filePath));
  const changed = rows.flatMap((row, index) => {
    const present = identities[index];
    return row.identity === present ? [] : [{ row, path: row.filePath, present }];
  });
  if (!changed.length) return [];
  const missing = changed.flatMap(({ row: { identity }, path, present }) =>
    identity && !present ? [{ path, identity }] : [],
  );
  const renamed = missing.length ? await findAgain(missing) : [];
  for (const rename of renamed) await moveRows(chat, rename, "others");
  // Many programs save by putting a new file in the old one's place.
  for (const { row, path, present } of changed) if (row.filePath === path) row.identity = present;
  await chat.snapshots.save();
  if (renamed.length) chat.changed();
  return renamed;
}
