/**
 * Before a chat writes a file, its bytes are stored. The review can then take every change back, and never
 * writes over what somebody else has changed meanwhile: their changes go into the stored bytes too
 * (`setOthersAside.ts`).
 */

import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { dirname, join, resolve } from "node:path";
import type { ReviewNews } from "../../contract";
import { createQueues } from "../async/inOrder";
import { isFileName } from "../chats/chatFolder";
import { inPlaceOf, renameIn } from "../chats/homes";
import { followLinks } from "../disk/followLinks";
import type { Threads } from "../threads/threads";
import type { Windows } from "../windows/windows";
import { beginChatWrite, cancelChatWrite, finishChatWrite } from "./chatWrite";
import { createLineCounter } from "./createLineCounter";
import { noticeChanges } from "./noticeChanges";
import { openRows, type ReviewedChat } from "./reviewedChat";
import { noteWorkBesideCommand, setAside, setOthersAside } from "./setOthersAside";
import { listOf, openSnapshots, type Snapshot } from "./snapshots";
import { fileChangeTasks } from "./threadTasks";
import { createFolderSetWatcher } from "./watchFolders";
import { settleWrites } from "./writeNoted";

/** Keeps what files were before a chat changed them, so that every change can be reviewed and taken back. */
export interface FileChanges {
  /** Carries out a write of a chat. The file as it was is stored before, durably. */
  writeForChat(file: WrittenFile, write: () => Promise<void>): Promise<void>;
  /** Carries out a write of the user, which stays the user's also while a command of a chat runs. */
  writeForUser(filePath: string, write: () => Promise<void>): Promise<void>;
  /** What was changed until now isn't the command's work. `checkAfterCommand` has to follow. */
  beginCommand(chatId: string): Promise<void>;
  followWrites(follower: WriteFollower): void;
  /** A command of the chat has ended: finds out which of the files under review it changed. */
  checkAfterCommand(chatId: string): Promise<void>;
  /** Does one piece of reviewing; those of one chat follow one another. */
  review<Result>(chatId: string, work: (chat: ReviewedChat) => Promise<Result>): Promise<Result>;
  /** What the user has reviewed since the model was last told. It waits for no other work on the chat. */
  takeNews(chatId: string): Promise<ReviewNews[]>;
  /** The same for what writes files: while a command of another chat runs, they aren't taken for its work. */
  decide<Result>(chatId: string, work: (chat: ReviewedChat) => Promise<Result>): Promise<Result>;
  /** Tells the windows of changes by others for as long as one watches; answers what ends it. */
  watch(chatId: string): () => void;
  /** The chats' project is in another folder now, and what they changed is there too. */
  follow(chatIds: string[], from: string, to: string): Promise<void>;
  /** Forgets everything about the chat; its files stay as they are. */
  forget(chatId: string): Promise<void>;
}

interface WriteFollower {
  /** the chat's next write or command waits for it */
  mayWrite(chatId: string): Promise<void>;
  written(file: ChatFile): void;
}

interface ChatFile {
  chatId: string;
  /** absolute */
  filePath: string;
}

interface WrittenFile extends ChatFile {
  /** what it will hold; null if it goes */
  content: string | Buffer | null;
}

interface Options {
  dataDir: string;
  windows: Windows;
  threads: Threads;
  reportDamage(what: string): void;
}

/** Several changes in a row ask the windows for one new list. */
const GATHER_MS = 100;
/** Those used last. Agents and routines leave many chats that nobody reviews. */
const MOST_IN_MEMORY = 100;

/** A file has one snapshot, also when a link gives it a second name. */
const placeOf = (filePath: string) => followLinks(resolve(filePath)).catch(() => resolve(filePath));

export function createFileChanges({ dataDir, windows, threads, reportDamage }: Options): FileChanges {
  const inOrder = createQueues();
  /** Several chats may write one file: what each of them has changed shows only between two writes. */
  const inFileOrder = createQueues();
  const countChangedLines = createLineCounter(threads);
  const chats = new Map<string, Promise<ReviewedChat>>();
  const followers: WriteFollower[] = [];
  const told = new WeakMap<Snapshot, string | null>();
  const gathering = new Map<string, NodeJS.Timeout>();
  const watched = new Map<string, { count: number; watcher: ReturnType<typeof createFolderSetWatcher> }>();

  const folderOf = (chatId: string) => join(dataDir, "file-changes", chatId);

  async function openChat(chatId: string): Promise<ReviewedChat> {
    if (!isFileName(chatId)) throw new Error(`"${chatId}" can't name a chat.`);
    const snapshots = await openSnapshots(folderOf(chatId), reportDamage);
    const chat: ReviewedChat = {
      snapshots,
      fileCaptured: (filePath, reason) => {
        for (const row of snapshots.rows)
          if (row.filePath === filePath && !row.reverted) row.decisions = undefined;
        windows.broadcast("fcs:captured", { chatId, filePath, reason });
      },
      changed: () => tellChanged(chatId),
      countChangedLines,
      withOthersChanges: (...texts) => threads.run(fileChangeTasks.withOthersChanges, ...texts),
      runningCommands: 0,
      beingWritten: new Set(),
    };
    await settleWrites(chat);
    return chat;
  }

  const review: FileChanges["review"] = (chatId, work) =>
    inOrder(chatId, async () => {
      const chat = chats.get(chatId) ?? openChat(chatId);
      putLast(chatId, chat);
      chat.catch(() => chats.delete(chatId));
      if (chats.size > MOST_IN_MEMORY) void letGo(chats.keys().next().value as string);
      return work(await chat);
    });

  function putLast(chatId: string, chat: Promise<ReviewedChat>): void {
    chats.delete(chatId);
    chats.set(chatId, chat);
  }

  /** Between two pieces of work a chat is on disk as it stands, unless it waits for the end of something. */
  const letGo = (chatId: string) =>
    inOrder(chatId, async () => {
      const opened = chats.get(chatId);
      const chat = await opened?.catch(() => null);
      if (!opened || !chat) return;
      const isAwaited = chat.runningCommands + chat.beingWritten.size > 0 || chat.snapshots.isTelling();
      if (isAwaited || watched.has(chatId)) putLast(chatId, opened);
      else chats.delete(chatId);
    });

  function tellChanged(chatId: string): void {
    void followFiles(chatId);
    if (gathering.has(chatId)) return;
    const tell = () => {
      gathering.delete(chatId);
      windows.broadcast("fcs:updated", { chatId });
    };
    gathering.set(chatId, setTimeout(tell, GATHER_MS).unref());
  }

  async function followFiles(chatId: string): Promise<void> {
    const chat = await chats.get(chatId);
    if (chat) watched.get(chatId)?.watcher.watch(openRows(chat).map(({ filePath }) => dirname(filePath)));
  }

  /** Writes files beside running commands of chats, which haven't made these changes. */
  async function besideCommands<Result>(
    paths: ReadonlySet<string>,
    write: () => Promise<Result>,
    writer?: string,
  ): Promise<Result> {
    const forChatsAtWork = async (work: (chat: ReviewedChat, row: Snapshot) => Promise<void>) => {
      for (const [chatId, opened] of [...chats]) {
        if (chatId === writer || !(await opened.catch(() => null))?.runningCommands) continue;
        await review(chatId, async (chat) => {
          for (const row of openRows(chat)) if (paths.has(row.filePath)) await work(chat, row);
        }).catch(() => {});
      }
    };
    await forChatsAtWork(noteWorkBesideCommand);
    const result = await write();
    await forChatsAtWork(setAside);
    return result;
  }

  return {
    review,
    takeNews: async (chatId) => {
      const chat = await chats.get(chatId)?.catch(() => undefined);
      if (!chat) return [];
      const telling = randomUUID();
      const news = await chat.snapshots.takeNews(telling);
      if (news.length) await chat.snapshots.noteTold(telling);
      return news;
    },
    decide: async (chatId, work) => {
      const filesOf = async ({ snapshots }: ReviewedChat) =>
        new Set(snapshots.rows.map((row) => row.filePath));
      return besideCommands(await review(chatId, filesOf), () => review(chatId, work), chatId);
    },
    followWrites: (follower) => void followers.push(follower),
    writeForChat: async ({ chatId, filePath, content }, write) => {
      for (const { mayWrite } of followers) await mayWrite(chatId);
      const path = await placeOf(filePath);
      await inFileOrder(path, async () => {
        const begun = await review(chatId, (chat) => beginChatWrite(chat, path, content));
        try {
          await besideCommands(new Set([path]), write, chatId);
        } catch (error) {
          await review(chatId, (chat) => cancelChatWrite(chat, begun));
          throw error;
        }
        for (const { written } of followers) written({ chatId, filePath: resolve(filePath) });
        await review(chatId, (chat) => finishChatWrite(chat, begun));
      });
    },
    beginCommand: async (chatId) => {
      for (const { mayWrite } of followers) await mayWrite(chatId);
      return review(chatId, async (chat) => {
        try {
          for (const row of openRows(chat)) await setOthersAside(chat, row);
        } finally {
          chat.runningCommands++;
        }
      });
    },
    writeForUser: async (filePath, write) => {
      const path = await placeOf(filePath);
      await inFileOrder(path, () => besideCommands(new Set([path]), write));
    },
    checkAfterCommand: (chatId) =>
      review(chatId, (chat) => {
        chat.runningCommands = Math.max(0, chat.runningCommands - 1);
        return noticeChanges(chat, "currentChatWrite", told);
      }),

    watch: (chatId) => {
      const check = () =>
        void review(chatId, (chat) => noticeChanges(chat, "externalChange", told)).catch(() => {});
      const entry = watched.get(chatId) ?? { count: 0, watcher: createFolderSetWatcher(check) };
      watched.set(chatId, entry);
      entry.count++;
      // Opens the chat's snapshots, and finds what changed while nobody watched.
      if (entry.count === 1) void review(chatId, async () => followFiles(chatId)).then(check, () => {});
      let ended = false;
      return () => {
        if (ended) return;
        ended = true;
        if (--entry.count > 0) return;
        entry.watcher.close();
        watched.delete(chatId);
      };
    },

    follow: async (chatIds, from, to) => {
      for (const chatId of chatIds) {
        const list = listOf(folderOf(chatId));
        if (!existsSync(list)) continue;
        await inOrder(chatId, async () => {
          chats.delete(chatId);
          await renameIn([list], inPlaceOf(from, to));
        });
      }
    },

    forget: (chatId) =>
      review(chatId, async ({ snapshots, changed }) => {
        await snapshots.removeAll();
        changed();
      }),
  };
}
