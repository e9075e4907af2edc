import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { hostText } from "../../contract";
import { createQueues } from "../async/inOrder";
import { inPortions } from "../async/inPortions";
import { OWN_DOCUMENT } from "../disk/documents";
import { renameEntry } from "../disk/editTree";
import { isInside } from "../disk/followLinks";
import { moveVersions } from "../disk/keepVersion";
import type { Threads } from "../threads/threads";
import type { Windows } from "../windows/windows";
import { readBaseline } from "./accepted";
import type { CommandWrite } from "./chatWrite";
import {
  backwards,
  createRenames,
  joinRenames,
  movedPath,
  type Rename,
  renameOfFolder,
} from "./createRenames";
import { findRenames } from "./findRenames";
import { isChanged } from "./isChanged";
import type { Reviews } from "./openReviews";
import { nameOf } from "./placeOf";
import { readHash } from "./readContent";
import { hashOf, type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { chatOfReply } from "./whichReview";

/** Makes reviews, commits, earlier versions and the windows' tabs follow files and folders that are renamed. */
export interface FollowedRenames extends Pick<ReturnType<typeof createRenames>, "presentPath" | "pathsOf"> {
  /** Call this when the user has renamed a file or folder in Vantre. */
  byUser(from: string, to: string): Promise<void>;
  /**
   * Call this when another program seems to have renamed a file. While a chat's command is running, this does nothing,
   * since the command may have renamed the file. `byCommand` follows that.
   */
  byOthers(from: string, to: string): Promise<void>;
  /**
   * Call this when a command of the chat has ended. `moved` are renames that are known, and `writes` are all files that it
   * has changed. Returns all renames.
   */
  byCommand(chatId: string, moved: readonly Rename[], writes: readonly CommandWrite[]): Promise<Rename[]>;
  /**
   * Call this after the user has reverted files or undone that. `before` are the snapshots that were reverted earlier.
   * If a command of the chat has renamed a file, a revert gives it its old name, and the undo the new one. If the user
   * reverts a changed file in a renamed folder, the folder gets its old name once none of the chat's changes are left in
   * it. A folder in which the user has worked since keeps its name. Returns what was renamed.
   */
  byReview(id: string, before: ReadonlySet<Snapshot>): Promise<Rename[]>;
}

/** Who has renamed something: the chat, the user when they reverted changes of the chat, or anybody else. */
type RenamedBy = "chat" | "revert" | "others";

/** Puts the new paths into a review. */
async function moveRows({ snapshots, changed }: ReviewedChat, rename: Rename, by: RenamedBy): Promise<void> {
  const moved = (path: string) => movedPath(path, rename);
  // A review can't hold two files with the same path. The chat may have deleted a file that had the new name.
  const taken = new Set(snapshots.rows.map(({ filePath }) => filePath));
  const rows = snapshots.rows.filter(
    ({ filePath }) => isInside(filePath, rename.from) && !taken.has(moved(filePath)),
  );
  if (!rows.length) return;
  for (const row of rows) {
    // The chat may have written the file only after it had renamed the folder. It then had no other name before.
    const isOfChat = by === "chat" || (by === "revert" && row.renamed);
    if (by === "chat") row.changedAt = Date.now();
    if (!isOfChat) row.renamed = undefined;
    else if (!row.reverted) row.renamed = joinRenames(row.renamed, rename, row.filePath);
    row.filePath = moved(row.filePath);
    row.madeFolder &&= moved(row.madeFolder);
  }
  snapshots.moveNews(moved);
  await snapshots.save();
  changed();
}

/** Returns a document in the folder that somebody has put there or changed since `time`. Those in `own` don't count. */
async function findLater(
  folder: string,
  time: number,
  own: ReadonlySet<string>,
): Promise<string | undefined> {
  const names = await readdir(folder).catch(() => []);
  const others = names.filter((name) => OWN_DOCUMENT.test(name) && !own.has(join(folder, name)));
  const stats = await inPortions(others, (name) => stat(join(folder, name)).catch(() => undefined));
  return others.find((_, index) => (stats[index]?.ctimeMs ?? 0) > time);
}

/** Gives files and folders their old names, or the new ones again. Returns what was renamed. */
async function renameReverted(chat: ReviewedChat, before: ReadonlySet<Snapshot>): Promise<Rename[]> {
  const renamed: Rename[] = [];
  const lengthOf = (row: Snapshot) => row.renamed?.from.length ?? 0;
  const notices = new Set<string>();
  // Folders come before the files in them. If a file came first, its folder would be made again, and the renamed
  // folder couldn't get that name any more.
  for (const row of chat.snapshots.rows.toSorted((a, b) => lengthOf(a) - lengthOf(b))) {
    const isReverted = row.reverted !== undefined;
    if (!row.renamed || before.has(row) === isReverted) continue;
    const { from, to } = isReverted ? backwards(row.renamed) : row.renamed;
    const present = renamed.reduce(movedPath, from);
    // Since then, the file may have been deleted or renamed again.
    if (present === to || !isInside(row.filePath, from) || !existsSync(present)) continue;
    if (isReverted) {
      const others = unrevertedRows(chat).filter(({ filePath }) => isInside(filePath, from));
      const areChanged = await Promise.all(others.map((other) => isChanged(chat, other)));
      const taken = await readHash(chat.snapshots.pathOf(row.snapshotId, "reverted"));
      const isOnlyRenamed = taken === hashOf(await readBaseline(chat, row));
      if (!isOnlyRenamed && areChanged.includes(true)) continue;
      const own = new Set(chat.snapshots.rows.map(({ filePath }) => renamed.reduce(movedPath, filePath)));
      const name = row.renamed.at && (await findLater(present, row.renamed.at, own));
      if (name) {
        notices.add(hostText("folderStays", { folder: present, name }));
        continue;
      }
    }
    await mkdir(dirname(to), { recursive: true });
    if (await renameEntry(present, to)) renamed.push({ from: present, to, at: Date.now() });
    else notices.add(hostText("nameTaken", { path: present, former: to }));
  }
  for (const notice of notices) chat.tellUser(notice);
  return renamed;
}

export function followRenames(reviews: Reviews, windows: Windows, threads: Threads): FollowedRenames {
  const renames = createRenames();
  /** A revert renames files too. This makes sure that it's followed first, and not taken for the work of others. */
  const inOrder = createQueues();

  function note({ from, to }: Rename): void {
    renames.add(from, to);
    windows.broadcast("fcs:renamed", { oldPath: from, newPath: to });
  }

  /** If a chat has renamed the files, or the user has reverted that, `chatId` is this chat. */
  async function follow(renamed: readonly Rename[], by: RenamedBy, chatId?: string): Promise<void> {
    if (!renamed.length) return;
    renamed.forEach(note);
    // On another disk, the versions stay where they are.
    for (const { from, to } of renamed) await moveVersions(from, to).catch(() => {});
    const own = chatId ? await reviews.which.allOf(chatId) : [];
    const written = renamed.map(({ from }) => JSON.stringify(from).slice(1, -1));
    for (const id of await reviews.listStored()) {
      const list = await readFile(reviews.listOf(id), "utf8").catch(() => "");
      if (!written.some((path) => list.includes(path))) continue;
      const work = async (chat: ReviewedChat) => {
        for (const rename of renamed) await moveRows(chat, rename, own.includes(id) ? by : "others");
      };
      await reviews.reviewWithoutCommits(id, work).catch(() => {});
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
        if (chats.some((chat) => chat.status === "fulfilled" && chat.value.runningCommands)) return;
        // The file may have got its old name back meanwhile.
        if (!existsSync(from) && existsSync(to)) await byUser(from, to);
      }),
    byCommand: async (chatId, moved, writes) => {
      const at = Date.now();
      const known = await Promise.all(
        moved.map(async ({ from, to }) => ({ from: await nameOf(from), to: await nameOf(to), at })),
      );
      await follow(known, "chat", chatId);
      const isKnown = ({ filePath }: CommandWrite) =>
        known.some(({ from, to }) => isInside(filePath, from) || isInside(filePath, to));
      const others = writes.filter((write) => !isKnown(write));
      const found = await reviews.review(chatId, (chat) => findRenames(chat, threads, others));
      await follow(found, "chat", chatId);
      found.map(renameOfFolder).forEach(note);
      return [...known, ...found];
    },
    byReview: (id, before) =>
      inOrder("renames", async () => {
        const renamed = await reviews.reviewWithoutCommits(id, (chat) => renameReverted(chat, before));
        const isUndo = [...before].some((row) => !row.reverted);
        await follow(renamed, isUndo ? "chat" : "revert", chatOfReply(id) ?? id);
        return renamed;
      }),
  };
}
