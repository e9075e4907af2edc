import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { type FileRename, hostText } from "../../contract";
import { createQueues } from "../async/inOrder";
import { inPortions } from "../async/inPortions";
import { OWN_DOCUMENT } from "../disk/documents";
import { renameEntry } from "../disk/editTree";
import { isInside } from "../disk/followLinks";
import { moveVersions } from "../disk/keepVersion";
import type { Threads } from "../threads/threads";
import type { Windows } from "../windows/windows";
import { readBaseline } from "./accepted";
import { type CommandWrite, noteMove } from "./chatWrite";
import {
  backwards,
  createRenames,
  exchangeOf,
  freeName,
  joinRenames,
  movedPath,
  type Rename,
  renameOfFolder,
} from "./createRenames";
import { findRenames } from "./findRenames";
import { isChanged } from "./isChanged";
import { findMadeFolder, removeMadeFolders } from "./madeFolders";
import type { Reviews } from "./openReviews";
import { nameOf } from "./placeOf";
import { readHash } from "./readContent";
import { hashOf, listMade, type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { chatOfReply } from "./whichReview";

/** Makes reviews, commits, earlier versions and the windows' tabs follow files and folders that are renamed. */
export interface FollowedRenames extends Pick<ReturnType<typeof createRenames>, "presentPath" | "pathsOf"> {
  /** Call this when the user has renamed a file or folder in Vantre. */
  byUser(from: string, to: string): Promise<void>;
  /**
   * Call this when another program seems to have renamed an open file. While a chat's command is running, only the windows
   * are told, since the command may have renamed the file. `byCommand` follows that.
   */
  byOthers(from: string, to: string): Promise<void>;
  /**
   * Call this when a command of the chat has ended. `moved` are renames that are known, and `writes` are all files that it
   * has changed. Returns all renames.
   */
  byCommand(chatId: string, moved: readonly Rename[], writes: readonly CommandWrite[]): Promise<Rename[]>;
  /**
   * If a command of the chat has renamed a file, a revert gives it its old name, and the undo the new one. Call this after
   * the user has reverted these files, or with `isUndo` before that is undone. If the user reverts a changed file in a
   * renamed folder, the folder gets its old name once none of the chat's changes are left in it. A folder in which the
   * user has worked since keeps its name.
   */
  byReview(id: string, files: readonly Snapshot[], isUndo?: boolean): Promise<ReviewRenames>;
}

interface ReviewRenames {
  renamed: Rename[];
  /** files that keep their name, so that their revert must be undone */
  refused: Snapshot[];
}

/** Who has renamed something: the chat, the user when they reverted changes of the chat or undid that, or anybody else. */
type RenamedBy = "chat" | "review" | "others";

/** Returns what the review knows of a file's renames, now that there is one more. */
function addToRow(row: Snapshot, rename: Rename, by: RenamedBy): Rename | undefined {
  const { reverted, renamed, filePath, baselineExisted } = row;
  if (by === "others") return undefined;
  // The undo needs to know how the chat had renamed the file.
  if (reverted) return renamed;
  // The chat may have made the file, or changed it only after it had renamed the folder. The review then knows no old name.
  const hasOldName = by === "chat" ? baselineExisted : renamed !== undefined;
  return hasOldName ? joinRenames(renamed, rename, filePath) : undefined;
}

/**
 * A chat can give a file the name of another that it has deleted or replaced. A review can't hold two files with the same
 * path, but must be able to bring both back. So this returns the latter as if the chat had first renamed them too. `rows`
 * are the files under review. If the chat has made the renamed file itself, it has only written the other anew.
 */
function putAside(renames: readonly Rename[], rows: readonly Snapshot[]): Rename[] {
  const made = new Set(listMade(rows));
  const staying = rows.filter(({ filePath }) => !renames.some(({ from }) => isInside(filePath, from)));
  return renames.flatMap((rename) => {
    const { to } = rename;
    const isReplaced = ({ filePath }: Snapshot) =>
      isInside(filePath, to) && !made.has(movedPath(filePath, backwards(rename)));
    return staying.some(isReplaced) ? { from: to, to: freeName(to) } : [];
  });
}

/** Puts the new paths into a review, without saving it. */
async function moveRows(chat: ReviewedChat, rename: Rename, by: RenamedBy): Promise<void> {
  const { snapshots } = chat;
  const renameOf = (path: string) => (by === "review" ? exchangeOf(path, rename) : rename);
  const moved = (path: string) => movedPath(path, renameOf(path));
  // A review can't hold two files with the same path. The chat may have deleted a file that had the new name.
  const taken = new Set(by === "review" ? [] : unrevertedRows(chat).map(({ filePath }) => filePath));
  const rows = snapshots.rows.filter(
    ({ filePath, reverted }) => moved(filePath) !== filePath && (reverted || !taken.has(moved(filePath))),
  );
  if (!rows.length) return;
  /** Folders that the chat had renamed. Now it has renamed something in them, and the review must still show both. */
  const folders = new Map(
    rows.flatMap(({ renamed, reverted }): [string, Rename][] => {
      const isOfFolder = renamed && renamed.to !== rename.from && isInside(rename.from, renamed.to);
      return by === "chat" && isOfFolder && !reverted ? [[renamed.to, renamed]] : [];
    }),
  );
  for (const row of rows) {
    if (by === "chat") row.changedAt = Date.now();
    row.renamed = addToRow(row, renameOf(row.filePath), by);
    row.filePath = moved(row.filePath);
    row.madeFolder &&= moved(row.madeFolder);
    if (by === "chat")
      row.madeFolder ??= await findMadeFolder(rows, row.filePath, chat.commandsBegan || undefined);
  }
  snapshots.moveNews(moved);
  for (const folder of folders.values()) await noteMove(chat, folder);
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

/** Gives files and folders their old names, or with `isUndo` the new ones again. */
async function renameReverted(
  chat: ReviewedChat,
  files: readonly Snapshot[],
  isUndo: boolean,
): Promise<ReviewRenames> {
  const renamed: Rename[] = [];
  const refused: Snapshot[] = [];
  const notices = new Set<string>();

  /** Call this if the file or its folder keeps its name. The review then goes on showing the rename. */
  async function refuse(
    row: Snapshot,
    rename: Rename,
    isOnlyRenamed: boolean,
    notice: string,
  ): Promise<void> {
    notices.add(notice);
    if (isUndo) return;
    if (isOnlyRenamed || rename.from === row.filePath) refused.push(row);
    else await noteMove(chat, backwards(rename));
  }

  /** Returns false if another file or folder has the name. With `isLast`, the user is told of that. */
  async function renameOne(row: Snapshot, isLast: boolean): Promise<boolean> {
    if (!row.renamed) return true;
    const rename = isUndo ? row.renamed : backwards(row.renamed);
    const { from, to } = rename;
    const present = renamed.reduce(movedPath, from);
    // Since then, the file may have been deleted or renamed again.
    if (present === to || !isInside(row.filePath, from) || !existsSync(present)) return true;
    const taken = await readHash(chat.snapshots.pathOf(row.snapshotId, "reverted"));
    const isOnlyRenamed = taken === hashOf(await readBaseline(chat, row));
    if (!isUndo) {
      const others = unrevertedRows(chat).filter(({ filePath }) => isInside(filePath, from));
      const areChanged = await Promise.all(others.map((other) => isChanged(chat, other)));
      if (!isOnlyRenamed && areChanged.includes(true)) {
        await noteMove(chat, row.renamed);
        return true;
      }
      const isOfChat = (path: string) =>
        chat.snapshots.rows.some(({ filePath }) => renamed.reduce(movedPath, filePath) === path);
      const name = row.renamed.at && (await findLater(present, row.renamed.at, isOfChat));
      if (name) {
        await refuse(row, rename, isOnlyRenamed, hostText("folderStays", { folder: present, name }));
        return true;
      }
    }
    await mkdir(dirname(to), { recursive: true });
    const isRenamed = await renameEntry(present, to);
    if (isRenamed) {
      renamed.push({ from: present, to, at: Date.now() });
      if (!isUndo) await removeMadeFolders({ filePath: present, madeFolder: row.madeFolder });
    } else if (isLast)
      await refuse(row, rename, isOnlyRenamed, hostText("nameTaken", { path: present, former: to }));
    return isRenamed;
  }

  /**
   * The chat may have let files exchange their names. None of them can then get its name first, so this moves one out of the
   * way. Returns false if others have the names.
   */
  async function makeRoom(left: readonly Snapshot[]): Promise<boolean> {
    const wanted = new Map(
      left.flatMap(({ renamed: known }): [string, string][] => {
        const { from, to } = known && !isUndo ? backwards(known) : (known ?? { from: "", to: "" });
        return known ? [[renamed.reduce(movedPath, from), to]] : [];
      }),
    );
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

  const lengthOf = (row: Snapshot) => row.renamed?.from.length ?? 0;
  // Folders come before the files in them. If a file came first, its folder would be made again, and the renamed
  // folder couldn't get that name any more.
  let waiting = files.toSorted((a, b) => lengthOf(a) - lengthOf(b));
  // The chat may have renamed one file, and then another to the name that was free. So they get their names in turn.
  for (let isLast = false; waiting.length; ) {
    const left: Snapshot[] = [];
    for (const row of waiting) if (!(await renameOne(row, isLast))) left.push(row);
    if (isLast) break;
    isLast = left.length === waiting.length && !(await makeRoom(left));
    waiting = left;
  }
  for (const notice of notices) chat.tellUser(notice);
  return { renamed, refused };
}

interface FollowOptions {
  /** the chat that has renamed the files */
  chatId?: string;
  /** files that the renamed ones have replaced; only the reviews still know them */
  replaced?: readonly Rename[];
  /** reviews that nobody else can use meanwhile */
  held?: ReadonlyMap<string, ReviewedChat>;
}

export function followRenames(reviews: Reviews, windows: Windows, threads: Threads): FollowedRenames {
  const renames = createRenames();
  /** A revert renames files too. This makes sure that it's followed first, and not taken for the work of others. */
  const inOrder = createQueues();

  /**
   * What the windows were told while a command was running. It can have let several files move up, and only its end tells
   * where each of them is.
   */
  let early: FileRename[] = [];

  function note(renamed: readonly Rename[], by: RenamedBy): void {
    for (const { from, to } of renamed) renames.add(from, to);
    const told = renamed.map(({ from, to }) => ({ oldPath: from, newPath: to, isExchange: by === "review" }));
    const known = new Set(told.map(({ oldPath }) => oldPath));
    // An exchange that is made once more is undone.
    const undone = early.filter(({ oldPath }) => known.has(oldPath)).reverse();
    early = early.filter((rename) => !undone.includes(rename));
    if (told.length) windows.broadcast("fcs:renamed", [...undone, ...told]);
  }

  async function follow(
    renamed: readonly Rename[],
    by: RenamedBy,
    { chatId, replaced = [], held }: FollowOptions = {},
  ): Promise<void> {
    if (!renamed.length) return;
    note(renamed, by);
    // On another disk, the versions stay where they are.
    const taken = new Set(renamed.map(({ to }) => to));
    for (const { from, to } of renamed) await moveVersions(from, to, taken.has(from)).catch(() => {});
    const own = chatId ? await reviews.which.allOf(chatId) : [];
    const written = renamed.flatMap(({ from, to }) =>
      [from, to].map((path) => JSON.stringify(path).slice(1, -1)),
    );
    for (const id of await reviews.listStored()) {
      const list = await readFile(reviews.listOf(id), "utf8").catch(() => "");
      if (!written.some((path) => list.includes(path))) continue;
      const work = async (chat: ReviewedChat) => {
        for (const rename of [...replaced, ...renamed])
          await moveRows(chat, rename, by === "chat" && !own.includes(id) ? "others" : by);
        await chat.snapshots.save();
        chat.changed();
      };
      const chat = held?.get(id);
      await (chat ? work(chat) : reviews.reviewWithoutCommits(id, work)).catch(() => {});
    }
  }

  async function byUser(from: string, to: string): Promise<void> {
    renames.add(from, to);
    await follow([{ from: await nameOf(from), to: await nameOf(to) }], "others");
  }

  return {
    presentPath: renames.presentPath,
    pathsOf: renames.pathsOf,
    byUser,
    byOthers: (from, to) =>
      inOrder("renames", async () => {
        const chats = await Promise.allSettled(reviews.opened.values());
        // A command or a revert may have renamed the file, which is followed already.
        if (renames.presentPath(from) === to) return;
        // The file may have got its old name back meanwhile.
        if (existsSync(from) || !existsSync(to)) return;
        const isAtWork = chats.some((chat) => chat.status === "fulfilled" && chat.value.runningCommands);
        const told = { oldPath: from, newPath: to, isExchange: isAtWork };
        if (early.some(({ oldPath, newPath }) => oldPath === from && newPath === to)) return;
        windows.broadcast("fcs:renamed", [told]);
        if (isAtWork) early.push(told);
        else await byUser(from, to);
      }),
    byCommand: async (chatId, moved, writes) => {
      const at = Date.now();
      const known = await Promise.all(
        moved.map(async ({ from, to }) => ({ from: await nameOf(from), to: await nameOf(to), at })),
      );
      const id = await reviews.which.of(chatId);
      const rows = await reviews.reviewWithoutCommits(id, async (chat) => unrevertedRows(chat));
      async function followChat(renamed: readonly Rename[]): Promise<Rename[]> {
        // Some may have been followed while the command was running.
        const isNew = ({ from, to }: Rename) => renames.presentPath(from) !== to;
        const replaced = putAside(renamed.filter(isNew), rows);
        await follow(renamed, "chat", { chatId, replaced });
        return [...replaced, ...renamed];
      }
      const followed = await followChat(known);
      const isKnown = ({ filePath }: CommandWrite) =>
        known.some(({ from, to }) => isInside(filePath, from) || isInside(filePath, to));
      const others = writes.filter((write) => !isKnown(write));
      const found = await reviews.review(chatId, (chat) => findRenames(chat, threads, others));
      followed.push(...(await followChat(found)));
      note(found.map(renameOfFolder), "chat");
      early = [];
      return followed;
    },
    byReview: (id, files, isUndo = false) =>
      inOrder("renames", async () => {
        if (!files.some((row) => row.renamed)) return { renamed: [], refused: [] };
        // A file can get the name of another. So nobody may look at it by that name before the reviews know.
        return reviews.reviewBoth(chatOfReply(id) ?? id, async (both) => {
          const chat = both.get(id);
          if (!chat) return { renamed: [], refused: [] };
          const result = await renameReverted(chat, files, isUndo);
          await follow(result.renamed, "review", { held: both });
          return result;
        });
      }),
  };
}
