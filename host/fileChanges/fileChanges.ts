/**
 * Lets the user review and revert the changes that a chat's agents have made to files. For this, a snapshot of each
 * file is stored before a chat writes the file. The snapshot holds the file's old content, and later also the user's
 * decisions.
 *
 * Usually a chat has two reviews: one of all its changes, and one of the changes in its last reply (`whichReview.ts`).
 * In this folder, a variable `chat` holds one of these reviews (`ReviewedChat`).
 */

import { randomUUID } from "node:crypto";
import { existsSync, type Stats } from "node:fs";
import { mkdir, readdir, readFile, stat } from "node:fs/promises";
import { basename, dirname, join, resolve } from "node:path";
import { hostText, type NameNews, type ReviewNews } from "../../contract";
import { letOthersRun } from "../async/createPause";
import { createQueues } from "../async/inOrder";
import { inPortions } from "../async/inPortions";
import { isFileName } from "../chats/chatFolder";
import { renameIn } from "../chats/movedProjects";
import { OWN_DOCUMENT } from "../disk/documents";
import { renameEntry } from "../disk/editTree";
import { followLinks, isInside } from "../disk/followLinks";
import { ignoreMissing } from "../storage/ignoreMissing";
import type { Threads } from "../threads/threads";
import type { Windows } from "../windows/windows";
import { readBaseline } from "./accepted";
import {
  type BegunWrite,
  beginChatWrite,
  type ChangeSource,
  type CommandWrite,
  cancelChatWrite,
  finishChatWrite,
  joinMoves,
  noteCommandWrites,
  noteMove,
} from "./chatWrite";
import { createLineCounter } from "./createLineCounter";
import {
  backwards,
  createRenames,
  joinRenames,
  movedPath,
  type Rename,
  renameOfFolder,
} from "./createRenames";
import { beginAnew } from "./earlierReverts";
import { findRenames } from "./findRenames";
import { isChanged } from "./isChanged";
import { noteStaged } from "./noteStaged";
import {
  goBackTo,
  moveToBaseline,
  noteOthersWork,
  noteWorkBesideCommand,
  noteWorkDuringCommand,
} from "./noteWork";
import { noticeChanges } from "./noticeChanges";
import { readContent, readHash } from "./readContent";
import { hashOf, openRows, type ReviewedChat, readHashes } from "./reviewedChat";
import { listOf, openSnapshots, type Snapshot } from "./snapshots";
import { logOf, takeUpCommits } from "./takeUpCommits";
import { fileChangeTasks } from "./threadTasks";
import { createFilesWatcher } from "./watchFiles";
import { chatOfReply, openWhichReview } from "./whichReview";
import { settleWrites } from "./writeNoted";
import { takeOver } from "./writeReviewed";

export interface FileChanges {
  /**
   * Every write of a chat's agent must go through this function. It stores the file's old content and then calls
   * `write`.
   */
  writeForChat(file: WrittenFile, write: () => Promise<void>): Promise<void>;
  /**
   * Calls `write`, in which the user changes a file. Without this, the change could count as the work of a chat whose
   * command is running at the same time. If the user's edits replace lines that the chat has changed, `editedFrom` is the
   * new text without these edits. The chat's changes to those lines are then gone, and don't count as edits by the user.
   */
  writeForUser(filePath: string, write: () => Promise<void>, editedFrom?: string): Promise<void>;
  /**
   * Call this when the user has renamed a file or folder in Vantre. The reviews then know the files by their new paths,
   * so that the user can still revert what a chat has changed in them.
   */
  followRename(from: string, to: string): Promise<void>;
  /** Returns where a file is now that was at `path` before it or its folder was renamed. */
  presentPath(path: string): string;
  /** Returns all paths that a commit of the file must take, if it or its folder was renamed. */
  pathsOf(path: string): string[];
  /** Whether the file is as the user left it when they last accepted or reverted changes of the chat. */
  isAsReviewed(chatId: string, filePath: string): Promise<boolean>;
  /** Call this before a command of the chat starts, so that earlier changes don't count as the command's work. */
  beginCommand(chatId: string): Promise<void>;
  followWrites(follower: WriteFollower): void;
  /**
   * Call this when a command of the chat has ended, and before `checkAfterCommand`. The user can then review and revert
   * what it has written and renamed. `moved` are the files and folders that it's known to have renamed. `source` tells
   * where other changes come from.
   */
  noteCommandWrites(
    chatId: string,
    writes: readonly CommandWrite[],
    moved?: readonly Rename[],
    source?: ChangeSource,
  ): Promise<void>;
  /** Call this when a command of the chat has ended. If other files under review have changed, they are marked. */
  checkAfterCommand(chatId: string): Promise<void>;
  /** Runs `work` on a chat's review. Calls for the same review run one after another. */
  review<Result>(chatId: string, work: (chat: ReviewedChat) => Promise<Result>): Promise<Result>;
  /**
   * Returns what the user has accepted or reverted since the model was last told of it. This doesn't wait for calls of
   * `review` that are still running.
   */
  takeNews(chatId: string): Promise<(ReviewNews | NameNews)[]>;
  /**
   * Like `review`, but for `work` that writes files because the user has accepted or reverted changes. If a chat's
   * command is running at the same time, these writes don't count as the command's work. With `isUntold`, the model
   * isn't told what the user has decided.
   */
  decide<Result>(
    chatId: string,
    work: (chat: ReviewedChat) => Promise<Result>,
    isUntold?: boolean,
  ): Promise<Result>;
  /** Empties the review of the last reply. Call it when the user has sent a message. */
  beginReply(chatId: string): void;
  /** From now on, both chats have the same review. Call this if they work on the same task of a plan. */
  share(chatId: string, firstChatId: string): Promise<void>;
  /**
   * Watches the files that the chat has changed. If somebody else changes them, Vantre's windows are told. The returned
   * function ends this.
   */
  watch(chatId: string): () => void;
  /**
   * Call this after files that these chats have changed were moved, for example together with their project. It puts
   * the new paths into the chats' reviews. `rename` does this for the JSON text of one review.
   */
  follow(chatIds: string[], rename: (text: string) => string): Promise<void>;
  /** Forgets everything about the chat; its files stay as they are. */
  forget(chatId: string): Promise<void>;
  /**
   * Goes through all reviews that weren't used for a week. Deletes the snapshots of files whose changes are all
   * accepted or committed.
   */
  clearSettled(): Promise<void>;
}

type WrittenBy = "edit" | "command";

interface WriteFollower {
  /** Called before an agent writes a file or runs a command. The agent waits until the returned promise resolves. */
  mayWrite?(chatId: string, by: WrittenBy): Promise<void>;
  /** Called when an agent has written the file, also with a command. */
  written?(file: ChatFile): void;
  /**
   * Called when an agent's tool has written the file, or the review after a decision of the user. `before` is missing if
   * there was no file.
   */
  rewritten?(file: ChatFile, before?: Stats): void;
  /** Called before the user or a chat's tool writes these files. `writers` are the reviews of that chat. */
  othersWrite?(paths: ReadonlySet<string>, writers: readonly string[]): Promise<void>;
}

interface ChatFile {
  chatId: string;
  /** absolute */
  filePath: string;
}

interface WrittenFile extends ChatFile {
  /** the file's new content; null deletes the file */
  content: string | Buffer | null;
  /** the agent's tool call that writes the file */
  callId?: string;
}

interface Options {
  dataDir: string;
  windows: Windows;
  threads: Threads;
  reportDamage(what: string): void;
}

/** Changes within this time are reported together, so that windows request the new list only once. */
const GATHER_MS = 100;
const REST_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * Puts the new paths into the review. `by` tells who has renamed the file or folder: the chat, the user when they reverted
 * changes of the chat, or anybody else.
 */
async function moveRows(
  { snapshots, changed }: ReviewedChat,
  rename: Rename,
  by: "chat" | "revert" | "others",
): Promise<void> {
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

/** Follows links, so that a file with several names has only one snapshot. */
const placeOf = (filePath: string) => followLinks(resolve(filePath)).catch(() => resolve(filePath));

/** Follows only the links above the file. After a link was renamed, it still leads to the same file. */
const nameOf = async (path: string) => join(await placeOf(dirname(path)), basename(path));

export function createFileChanges({ dataDir, windows, threads, reportDamage }: Options): FileChanges {
  const inOrder = createQueues();
  /** Lets only one chat, or the user, write a file at a time. Otherwise nobody could tell who has changed what. */
  const inFileOrder = createQueues();
  const countChangedLines = createLineCounter(threads);
  const chats = new Map<string, Promise<ReviewedChat>>();
  const followers: WriteFollower[] = [];
  const renames = createRenames();
  /**
   * The hash that each file had when Vantre's windows were last told that somebody else has changed it. So they are
   * told only once of each change.
   */
  const told = new WeakMap<Snapshot, string | null>();
  const gathering = new Map<string, NodeJS.Timeout>();
  const watched = new Map<string, { count: number; watcher: ReturnType<typeof createFilesWatcher> }>();

  const folderOf = (id: string) => join(dataDir, "file-changes", id);
  const whichReview = openWhichReview(join(dataDir, "file-changes", "shared.json"), reportDamage);

  /** Runs `work` on all reviews of the chat at the same time. This is faster, since they mostly wait for the disk. */
  async function reviewEach(chatId: string, work: (chat: ReviewedChat) => Promise<void>): Promise<void> {
    const ids = await whichReview.allOf(chatId);
    const ended = await Promise.allSettled(ids.map((id) => review(id, work)));
    for (const end of ended) if (end.status === "rejected") throw end.reason;
  }

  /** Runs `write`, which writes the file for an agent's tool or for the chat's review. */
  async function followWrite(file: ChatFile, write: () => Promise<void>): Promise<void> {
    const before = await stat(file.filePath).catch(() => undefined);
    await write();
    for (const follower of followers) follower.rewritten?.(file, before);
  }

  async function openChat(id: string): Promise<ReviewedChat> {
    if (!isFileName(id)) throw new Error(`"${id}" can't name a chat.`);
    const snapshots = await openSnapshots(folderOf(id), reportDamage);
    const chat: ReviewedChat = {
      snapshots,
      fileCaptured: (filePath, reason) => {
        for (const chatId of whichReview.namesOf(id))
          windows.broadcast("fcs:captured", { chatId, filePath, reason });
      },
      tellUser: reportDamage,
      followWrite: (filePath, write) => followWrite({ chatId: chatOfReply(id) ?? id, filePath }, write),
      changed: () => tellChanged(id),
      reviewed: new Set(),
      acceptedText: (...texts) => threads.run(fileChangeTasks.acceptedText, ...texts),
      countChangedLines,
      withOthersChanges: (...texts) => threads.run(fileChangeTasks.withOthersChanges, ...texts),
      runningCommands: 0,
      commandsBegan: 0,
      beingWritten: new Set(),
    };
    await settleWrites(chat);
    return chat;
  }

  /** Like `review`, but doesn't look first whether the user has committed any changes. */
  const withReview = <Result>(id: string, work: (chat: ReviewedChat) => Promise<Result>) =>
    inOrder(id, async () => {
      const opened = chats.get(id) ?? openChat(id);
      chats.set(id, opened);
      opened.catch(() => chats.delete(id));
      return work(await opened);
    });

  const review: FileChanges["review"] = async (name, work) =>
    withReview(await whichReview.of(name), async (chat) => {
      await takeUpCommits(chat).catch(() => {});
      return work(chat);
    });

  async function forgetReview(id: string): Promise<void> {
    if (!chats.has(id) && !existsSync(folderOf(id))) return;
    await review(id, async ({ snapshots, changed }) => {
      await snapshots.removeAll();
      changed();
    });
  }

  /**
   * Called when the user has accepted or rejected changes in a chat's review. `decided` are the snapshots of these files.
   * Notes the decisions in the review of the chat's last reply too. If the user later reverts this reply, the files on
   * which they have decided stay as they are.
   */
  async function tellLastReply(chat: ReviewedChat, decided: ReadonlySet<Snapshot>): Promise<void> {
    if (!decided.size) return;
    const byPath = new Map([...decided].map((row) => [row.filePath, row]));
    for (const row of openRows(chat)) {
      const known = byPath.get(row.filePath);
      if (!known) continue;
      row.lastSeen = known.lastSeen;
      row.completed = known.completed || Boolean(known.decisions ?? known.reverted);
      // If the user has taken back their decision on a file, reverting the reply changes this file again. But if the
      // file has changed since the reply, it's removed from the reply's review, so that the revert leaves it alone.
      if (!row.completed && row.lastSeen !== row.written) await chat.snapshots.forget(row);
    }
    await chat.snapshots.save();
    chat.changed();
  }

  /**
   * Runs `work`, in which files are written because of the user's decisions. Until it has ended, nothing else can use
   * the review of the chat's last reply. Otherwise that review would notice the changed files, and would think that
   * somebody else has changed them.
   */
  async function withLastReply<Result>(
    id: string,
    work: (reply?: ReviewedChat) => Promise<Result>,
  ): Promise<Result> {
    const [, reply] = await whichReview.allOf(id);
    return reply && reply !== id && existsSync(listOf(folderOf(reply))) ? review(reply, work) : work();
  }

  function tellChanged(id: string): void {
    void followFiles(id);
    if (gathering.has(id)) return;
    const tell = () => {
      gathering.delete(id);
      for (const chatId of whichReview.namesOf(id)) windows.broadcast("fcs:updated", { chatId });
    };
    gathering.set(id, setTimeout(tell, GATHER_MS).unref());
  }

  async function followFiles(id: string): Promise<void> {
    const chat = await chats.get(id);
    if (!chat) return;
    const watchers = whichReview.namesOf(id).flatMap((name) => watched.get(name)?.watcher ?? []);
    if (!watchers.length) return;
    const files = openRows(chat).map(({ filePath }) => filePath);
    // When the user commits changes, they count as accepted. So git's logs are watched too.
    const oneOfEachFolder = new Map(files.map((filePath) => [dirname(filePath), filePath])).values();
    const logs = await Promise.all([...oneOfEachFolder].map(logOf));
    for (const watcher of watchers) watcher.watch([...files, ...logs.flat()]);
  }

  /**
   * Runs `write`, which changes the files in `paths`. Chats may be running commands at the same time. This makes sure
   * that the changes don't count as the work of these commands.
   */
  async function besideCommands<Result>(
    paths: ReadonlySet<string>,
    write: () => Promise<Result>,
    writers: readonly string[] = [],
  ): Promise<Result> {
    const forChatsAtWork = async (work: (chat: ReviewedChat, row: Snapshot) => Promise<void>) => {
      for (const [id, opened] of [...chats]) {
        if (writers.includes(id) || !(await opened.catch(() => null))?.runningCommands) continue;
        await review(id, async (chat) => {
          for (const row of openRows(chat)) if (paths.has(row.filePath)) await work(chat, row);
        }).catch(() => {});
      }
    };
    for (const follower of followers) await follower.othersWrite?.(paths, writers).catch(() => {});
    await forChatsAtWork(noteWorkBesideCommand);
    const result = await write();
    await forChatsAtWork(moveToBaseline);
    return result;
  }

  /** Commits and the windows' tabs follow the file, or all files in the folder. */
  function noteRename({ from, to }: Rename): void {
    renames.add(from, to);
    windows.broadcast("fcs:renamed", { oldPath: from, newPath: to });
  }

  /**
   * Makes all reviews know the files by their new paths. If a chat has renamed them, or the user has reverted that,
   * `chatId` is this chat.
   */
  async function followRenames(
    renamed: readonly Rename[],
    chatId?: string,
    by: "chat" | "revert" = "chat",
  ): Promise<void> {
    const own = chatId ? await whichReview.allOf(chatId) : [];
    renamed.forEach(noteRename);
    const written = renamed.map(({ from }) => JSON.stringify(from).slice(1, -1));
    for (const id of (await readdir(folderOf("")).catch(ignoreMissing)) ?? []) {
      const list = await readFile(listOf(folderOf(id)), "utf8").catch(() => "");
      if (!written.some((path) => list.includes(path))) continue;
      await withReview(id, async (chat) => {
        for (const rename of renamed) await moveRows(chat, rename, own.includes(id) ? by : "others");
      }).catch(() => {});
    }
  }

  /**
   * If the chat's command has renamed files, their reviews and commits follow. `moved` are renames that are known, and
   * `writes` are all files that it has changed. Returns all renames.
   */
  async function followCommand(
    chatId: string,
    moved: readonly Rename[],
    writes: readonly CommandWrite[],
  ): Promise<Rename[]> {
    const known = await Promise.all(
      moved.map(async ({ from, to }) => ({ from: await nameOf(from), to: await nameOf(to), at: Date.now() })),
    );
    if (known.length) await followRenames(known, chatId);
    const isKnown = ({ filePath }: CommandWrite) =>
      known.some(({ from, to }) => isInside(filePath, from) || isInside(filePath, to));
    const others = writes.filter((write) => !isKnown(write));
    const found = await review(chatId, (chat) => findRenames(chat, threads, others));
    if (found.length) await followRenames(found, chatId);
    found.map(renameOfFolder).forEach(noteRename);
    return [...known, ...found];
  }

  /**
   * Call this after the user has reverted files or undone that. `before` are the snapshots that were reverted earlier.
   * If a command of the chat has renamed a file, a revert gives it its old name, and the undo the new one. If the user
   * reverts a changed file in a renamed folder, the folder gets its old name once none of the chat's changes are left in
   * it. A folder in which the user has worked since keeps its name. Returns what was renamed.
   */
  async function renameReverted(id: string, before: ReadonlySet<Snapshot>): Promise<Rename[]> {
    const renamed: Rename[] = [];
    const isUndo = [...before].some((row) => !row.reverted);
    const notices = new Set<string>();
    const lengthOf = (row: Snapshot) => row.renamed?.from.length ?? 0;
    await withReview(id, async (chat) => {
      // Folders come before the files in them. If a file came first, its folder would be made again, and the renamed
      // folder couldn't get that name any more.
      for (const row of chat.snapshots.rows.toSorted((a, b) => lengthOf(a) - lengthOf(b))) {
        const isReverted = row.reverted !== undefined;
        if (before.has(row) === isReverted) continue;
        if (!row.renamed) continue;
        const { from, to } = isReverted ? backwards(row.renamed) : row.renamed;
        const present = renamed.reduce(movedPath, from);
        // Since then, the file may have been deleted or renamed again.
        if (!isInside(row.filePath, from) || !existsSync(present)) continue;
        const others = openRows(chat).filter(({ filePath }) => isInside(filePath, from));
        const areChanged = await Promise.all(others.map((other) => isChanged(chat, other)));
        const taken = await readHash(chat.snapshots.pathOf(row.snapshotId, "reverted"));
        const isOnlyRenamed = taken === hashOf(await readBaseline(chat, row));
        if (isReverted && !isOnlyRenamed && areChanged.includes(true)) continue;
        if (present === to) continue;
        const own = new Set(chat.snapshots.rows.map(({ filePath }) => renamed.reduce(movedPath, filePath)));
        const name = isReverted && row.renamed.at && (await findLater(present, row.renamed.at, own));
        if (name) {
          notices.add(hostText("folderStays", { folder: present, name }));
          continue;
        }
        await mkdir(dirname(to), { recursive: true });
        if (!(await renameEntry(present, to))) continue;
        renamed.push({ from: present, to, at: Date.now() });
      }
      for (const notice of notices) chat.tellUser(notice);
    });
    if (renamed.length) await followRenames(renamed, chatOfReply(id) ?? id, isUndo ? "chat" : "revert");
    return renamed;
  }

  return {
    review,
    takeNews: async (chatId) => {
      const chat = await chats.get(await whichReview.of(chatId))?.catch(() => undefined);
      if (!chat) return [];
      const telling = randomUUID();
      const news = await chat.snapshots.takeNews(telling);
      if (news.length) await chat.snapshots.noteTold(telling);
      return news;
    },
    decide: async (name, work, isUntold = false) => {
      const id = await whichReview.of(name);
      const rows = await review(id, async ({ snapshots }) => [...snapshots.rows]);
      const files = new Set(rows.map(({ filePath }) => filePath));
      const reverted = new Set(rows.filter((row) => row.reverted));
      const unstage = await noteStaged(files).catch(() => undefined);
      const chatId = chatOfReply(id);
      const write = chatId
        ? () =>
            review(chatId, async (chat) => {
              // First notes what others have changed in the files so far. Whatever is different afterwards must come
              // from `work`.
              for (const row of openRows(chat)) if (files.has(row.filePath)) await noteOthersWork(chat, row);
              const result = await review(id, work);
              await takeOver(chat, files, isUntold);
              return result;
            })
        : () =>
            review(id, (chat) =>
              withLastReply(id, async (reply) => {
                const result = await work(chat);
                if (reply) await tellLastReply(reply, chat.reviewed);
                if (isUntold) {
                  for (const { filePath } of chat.reviewed) chat.snapshots.dropNews(filePath);
                  await chat.snapshots.save();
                }
                chat.reviewed.clear();
                return result;
              }),
            );
      const writeAndRename = async () => {
        const result = await write();
        const renamed = await renameReverted(id, reverted);
        if (renamed.length && !isUntold)
          await withReview(chatId ?? id, async ({ snapshots }) => {
            renamed.forEach(snapshots.noteRename);
            await snapshots.save();
          });
        const isUndo = [...reverted].some((row) => !row.reverted);
        if (!isUndo) await unstage?.().catch(() => {});
        return result;
      };
      return besideCommands(files, writeAndRename, [id, chatId ?? id]);
    },
    beginReply: (chatId) =>
      void whichReview.allOf(chatId).then(async ([, reply]) => {
        if (reply && existsSync(folderOf(reply))) await review(reply, beginAnew);
      }),
    share: async (chatId, firstChatId) => {
      await whichReview.share(firstChatId, firstChatId);
      await whichReview.share(chatId, firstChatId);
    },
    followWrites: (follower) => void followers.push(follower),
    writeForChat: async ({ chatId, filePath, content, callId }, write) => {
      for (const follower of followers) await follower.mayWrite?.(chatId, "edit");
      const path = await placeOf(filePath);
      await inFileOrder(path, async () => {
        const file = { chatId, filePath: path };
        const begun = new Map<ReviewedChat, BegunWrite>();
        const endWith = (end: (chat: ReviewedChat, write: BegunWrite, callId?: string) => Promise<void>) =>
          reviewEach(chatId, async (chat) => {
            const own = begun.get(chat);
            if (own) await end(chat, own, callId);
          });
        try {
          await reviewEach(
            chatId,
            async (chat) => void begun.set(chat, await beginChatWrite(chat, path, content)),
          );
          const ids = await whichReview.allOf(chatId);
          await besideCommands(new Set([path]), () => followWrite(file, write), ids);
        } catch (error) {
          await endWith(cancelChatWrite);
          throw error;
        }
        for (const follower of followers) follower.written?.(file);
        await endWith(finishChatWrite);
      });
    },
    noteCommandWrites: async (chatId, writes, moved = [], source = "command") => {
      const placed = await inPortions(writes, async (write) => ({
        ...write,
        filePath: await placeOf(write.filePath),
      }));
      const renamed = await followCommand(chatId, moved, placed);
      const files = joinMoves(placed, renamed);
      await reviewEach(chatId, async (chat) => {
        if (files.length) await noteCommandWrites(chat, files);
        for (const rename of renamed) await noteMove(chat, rename);
        if (source !== "unknown") await noteWorkDuringCommand(chat, source === "git");
      });
      for (const follower of followers)
        for (const { filePath } of placed) follower.written?.({ chatId, filePath });
    },
    presentPath: renames.presentPath,
    pathsOf: renames.pathsOf,
    followRename: async (from, to) => {
      renames.add(from, to);
      await followRenames([{ from: await nameOf(from), to: await nameOf(to) }]);
    },
    isAsReviewed: async (chatId, filePath) => {
      const path = await placeOf(filePath);
      const hash = hashOf(await readContent(path));
      let isReviewed = false;
      await reviewEach(chatId, async ({ snapshots }) => {
        const row = snapshots.rows.findLast((known) => known.filePath === path);
        if (row?.reviewed === hash) isReviewed = true;
      });
      return isReviewed;
    },
    beginCommand: async (chatId) => {
      for (const follower of followers) await follower.mayWrite?.(chatId, "command");
      return reviewEach(chatId, async (chat) => {
        try {
          for (const [row, hash] of await readHashes(openRows(chat)))
            if (hash !== row.written) await noteOthersWork(chat, row);
        } finally {
          if (!chat.runningCommands++) chat.commandsBegan = Date.now();
        }
      });
    },
    writeForUser: async (filePath, write, editedFrom) => {
      const path = await placeOf(filePath);
      const writeAndNote = async () => {
        await write();
        if (editedFrom === undefined) return;
        for (const id of [...chats.keys()])
          await review(id, async (chat) => {
            for (const row of openRows(chat))
              if (row.filePath === path) await goBackTo(chat, row, editedFrom);
          });
      };
      await inFileOrder(path, () => besideCommands(new Set([path]), writeAndNote));
    },
    checkAfterCommand: (chatId) =>
      reviewEach(chatId, (chat) => {
        chat.runningCommands = Math.max(0, chat.runningCommands - 1);
        return noticeChanges(chat, "currentChatWrite", told);
      }),

    watch: (chatId) => {
      const check = () =>
        void review(chatId, (chat) => noticeChanges(chat, "externalChange", told)).catch(() => {});
      const entry = watched.get(chatId) ?? { count: 0, watcher: createFilesWatcher(check) };
      watched.set(chatId, entry);
      entry.count++;
      // Nobody has watched the files until now. So this also finds out what has changed in the meantime.
      if (entry.count === 1)
        void whichReview
          .of(chatId)
          .then((id) => review(id, () => followFiles(id)))
          .then(check, () => {});
      let ended = false;
      return () => {
        if (ended) return;
        ended = true;
        if (--entry.count > 0) return;
        entry.watcher.close();
        watched.delete(chatId);
      };
    },

    follow: async (chatIds, rename) => {
      const ids = new Set((await Promise.all(chatIds.map(whichReview.allOf))).flat());
      for (const id of ids) {
        const list = listOf(folderOf(id));
        if (!existsSync(list)) continue;
        await inOrder(id, async () => {
          chats.delete(id);
          await renameIn([list], rename);
        });
      }
    },

    forget: async (chatId) => {
      for (const id of await whichReview.leave(chatId)) await forgetReview(id);
    },

    clearSettled: async () => {
      const entries = (await readdir(folderOf(""), { withFileTypes: true }).catch(ignoreMissing)) ?? [];
      for (const entry of entries) {
        const id = entry.name;
        const list = entry.isDirectory() && (await stat(listOf(folderOf(id))).catch(() => null));
        if (!list || Date.now() - list.mtimeMs < REST_MS || chats.has(id)) continue;
        // `review` also notes which changes the user has committed in the meantime. These count as accepted.
        await review(id, async (chat) => {
          for (const row of openRows(chat)) if (row.completed) await chat.snapshots.forget(row);
          if (!chat.runningCommands && !chat.beingWritten.size) chats.delete(id);
        }).catch(() => {});
        await letOthersRun();
      }
    },
  };
}
