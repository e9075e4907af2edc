import { existsSync } from "node:fs";
import { readFile } from "node:fs/promises";
import type { FileRename } from "../../contract";
import { createQueues } from "../async/inOrder";
import { isInside } from "../disk/followLinks";
import { moveVersions } from "../disk/keepVersion";
import type { Windows } from "../windows/windows";
import type { CommandWrite } from "./chatWrite";
import { findRenames } from "./findRenames";
import { moveRows, type RenamedBy } from "./moveRows";
import type { Reviews } from "./openReviews";
import { type ReviewRenames, renameReverted } from "./renameReverted";
import {
  backwards,
  createRenames,
  freeName,
  movedPath,
  nameOf,
  type Rename,
  renameOfFolder,
} from "./renames";
import { listMade, type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { chatOf } from "./whichReview";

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

/**
 * A chat can give a file the name of another that it has deleted or replaced. A review can't hold two files with the same
 * path, but must be able to bring both back. So this returns renames that give the other a free name, as if the chat had
 * done that first. `rows` are the files under review. If the chat has made the renamed file itself, it has only written
 * the other anew.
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

interface FollowOptions {
  /** the chat that has renamed the files */
  chatId?: string;
  /** files that the renamed ones have replaced; only the reviews still know them */
  replaced?: readonly Rename[];
  /** reviews that nobody else can use meanwhile */
  held?: ReadonlyMap<string, ReviewedChat>;
}

export function followRenames(reviews: Reviews, windows: Windows): FollowedRenames {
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
        await chat.saveAndTell();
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
      const found = await reviews.review(chatId, (chat) => findRenames(chat, others));
      followed.push(...(await followChat(found)));
      note(found.map(renameOfFolder), "chat");
      early = [];
      return followed;
    },
    byReview: (id, files, isUndo = false) =>
      inOrder("renames", async () => {
        if (!files.some((row) => row.renamed)) return { renamed: [], refused: [] };
        // A file can get the name of another. So nobody may look at it by that name before the reviews know.
        return reviews.reviewBoth(chatOf(id), async (both) => {
          const chat = both.get(id);
          if (!chat) return { renamed: [], refused: [] };
          const result = await renameReverted(chat, files, isUndo);
          await follow(result.renamed, "review", { held: both });
          return result;
        });
      }),
  };
}
