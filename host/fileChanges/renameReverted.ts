import { existsSync } from "node:fs";
import { mkdir, readdir, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { hostText } from "../../contract";
import { inPortions } from "../async/inPortions";
import { OWN_DOCUMENT } from "../disk/documents";
import { renameEntry } from "../disk/editTree";
import { isInside } from "../disk/followLinks";
import { readBaselineHash } from "./accepted";
import { noteMove } from "./chatWrite";
import { removeMadeFolders } from "./madeFolders";
import { readHash } from "./readContent";
import { backwards, freeName, movedPath, type Rename } from "./renames";
import { isChanged, type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

export interface ReviewRenames {
  renamed: Rename[];
  /** files that keep their name, so that their revert must be undone */
  refused: Snapshot[];
}

/** Returns a document in the folder that somebody has put there or changed since `time`. Those of the chat don't count. */
async function findLater(
  folder: string,
  time: number,
  isOfChat: (path: string) => boolean,
): Promise<string | undefined> {
  const names = await readdir(folder).catch(() => []);
  const others = names.filter((name) => OWN_DOCUMENT.test(name) && !isOfChat(join(folder, name)));
  const stats = await inPortions(others, (name) => stat(join(folder, name)).catch(() => undefined));
  return others.find((_, index) => (stats[index]?.ctimeMs ?? 0) > time);
}

/** A file or folder that is to get another name. */
interface Wish extends Rename {
  row: Snapshot;
  /** how the chat has renamed it */
  known: Rename;
}

/** Gives files and folders their old names, or with `isUndo` the new ones again. */
export async function renameReverted(
  chat: ReviewedChat,
  files: readonly Snapshot[],
  isUndo: boolean,
): Promise<ReviewRenames> {
  const renamed: Rename[] = [];
  const refused: Snapshot[] = [];
  const notices = new Set<string>();

  /** Call this if the file or its folder keeps its name. The review then goes on showing the rename. */
  async function refuse({ row, known }: Wish, isOnlyRenamed: boolean, notice: string): Promise<void> {
    notices.add(notice);
    if (isUndo) return;
    if (isOnlyRenamed || known.to === row.filePath) refused.push(row);
    else await noteMove(chat, known);
  }

  /** Returns false if another file or folder has the name. With `isLast`, the user is told of that. */
  async function renameOne(wish: Wish, isLast: boolean): Promise<boolean> {
    const { row, known, from, to } = wish;
    const present = renamed.reduce(movedPath, from);
    // Since then, the file may have been deleted or renamed again.
    if (present === to || !isInside(row.filePath, from) || !existsSync(present)) return true;
    const taken = await readHash(chat.snapshots.pathOf(row.snapshotId, "reverted"));
    const isOnlyRenamed = taken === (await readBaselineHash(chat, row));
    if (!isUndo) {
      const others = unrevertedRows(chat).filter(({ filePath }) => isInside(filePath, from));
      const areChanged = await Promise.all(others.map((other) => isChanged(chat, other)));
      if (!isOnlyRenamed && areChanged.includes(true)) {
        await noteMove(chat, known);
        return true;
      }
      const isOfChat = (path: string) =>
        chat.snapshots.rows.some(({ filePath }) => renamed.reduce(movedPath, filePath) === path);
      const name = known.at && (await findLater(present, known.at, isOfChat));
      if (name) {
        await refuse(wish, isOnlyRenamed, hostText("folderStays", { folder: present, name }));
        return true;
      }
    }
    await mkdir(dirname(to), { recursive: true });
    const isRenamed = await renameEntry(present, to);
    if (isRenamed) {
      renamed.push({ from: present, to, at: Date.now() });
      if (!isUndo) await removeMadeFolders({ filePath: present, madeFolder: row.madeFolder });
    } else if (isLast)
      await refuse(wish, isOnlyRenamed, hostText("nameTaken", { path: present, former: to }));
    return isRenamed;
  }

  /**
   * The chat may have let files exchange their names. None of them can then get its name first, so this moves one out of the
   * way. Returns false if others have the names.
   */
  async function makeRoom(left: readonly Wish[]): Promise<boolean> {
    const wanted = new Map(left.map(({ from, to }) => [renamed.reduce(movedPath, from), to]));
    for (const start of wanted.keys()) {
      let place = wanted.get(start);
      for (let steps = 0; place && place !== start && steps < wanted.size; steps++) place = wanted.get(place);
      const free = freeName(start);
      if (place === start && (await renameEntry(start, free))) {
        renamed.push({ from: start, to: free });
        return true;
      }
    }
    return false;
  }

  const wishes = files.flatMap((row): Wish | [] => {
    const known = row.renamed;
    return known ? { row, known, ...(isUndo ? known : backwards(known)) } : [];
  });
  // Folders come before the files in them. If a file came first, its folder would be made again, and the renamed
  // folder couldn't get that name any more.
  let waiting = wishes.sort((a, b) => a.known.from.length - b.known.from.length);
  // The chat may have renamed one file, and then another to the name that was free. So they get their names in turn.
  for (let isLast = false; waiting.length; ) {
    const left: Wish[] = [];
    for (const wish of waiting) if (!(await renameOne(wish, isLast))) left.push(wish);
    if (isLast) break;
    isLast = left.length === waiting.length && !(await makeRoom(left));
    waiting = left;
  }
  await chat.saveAndTell();
  for (const notice of notices) chat.tellUser(notice);
  return { renamed, refused };
}
