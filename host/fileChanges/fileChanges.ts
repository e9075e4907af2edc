/**
 * Lets the user review and revert the changes that a chat's agents have made to files. For this, a snapshot of each
 * file is stored before a chat writes the file. The snapshot holds the file's old content, and later also the user's
 * decisions.
 *
 * Usually a chat has two reviews: one of all its changes, and one of the changes in its last reply (`whichReview.ts`).
 * In this folder, a variable `chat` holds one of these reviews (`ReviewedChat`), and `row` the snapshot of one file.
 *
 * `chatWrite.ts` puts a file under review, and `noteWork.ts` keeps the work of the user apart from that of the chat.
 * `listChanges.ts` shows the changes, `writeReviewed.ts` and `revertFile.ts` write what the user has decided, and
 * `undoReverts.ts` takes that back.
 *
 * If a file is renamed or moved, its review goes along (`followRenames.ts`). `findRenames.ts` finds out what a command of the
 * chat has renamed, and `findAgain.ts` what somebody else has. `renameReverted.ts` gives a reverted file its old name.
 */

import { randomUUID } from "node:crypto";
import type { Stats } from "node:fs";
import { readFile, stat } from "node:fs/promises";
import type { NameNews, ReviewNews } from "../../contract";
import { letOthersRun } from "../async/createPause";
import { createQueues } from "../async/inOrder";
import { inPortions } from "../async/inPortions";
import { renameIn } from "../chats/movedProjects";
import type { Threads } from "../threads/threads";
import type { TellUser } from "../windows/tellUser";
import type { Windows } from "../windows/windows";
import {
  type BegunWrite,
  beginChatWrite,
  type ChangeSource,
  type CommandWrite,
  type CopiesOfMoved,
  cancelChatWrite,
  finishChatWrite,
  joinMoves,
  keepMoved,
  noteCommandWrites,
  noteMove,
} from "./chatWrite";
import { decideInBoth } from "./decideInBoth";
import { beginAnew } from "./earlierReverts";
import { createFindAgain, type FindAgain, type SearchedFolders } from "./findAgain";
import { followRenames } from "./followRenames";
import { noteStaged } from "./noteStaged";
import {
  moveToBaseline,
  noteMixedWork,
  noteOthersWork,
  noteOthersWorkAfterCommand,
  noteWhatIsLeft,
} from "./noteWork";
import { noticeChanges } from "./noticeChanges";
import { openReviews } from "./openReviews";
import { readHash } from "./readContent";
import { placeOf, type Rename, wholeRenames } from "./renames";
import { type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { undoReverts } from "./undoReverts";
import { chatOf } from "./whichReview";

export interface FileChanges {
  /**
   * Every write of a chat's agent must go through this function. It stores the file's old content and then calls
   * `write`.
   */
  writeForChat(file: WrittenFile, write: () => Promise<void>): Promise<void>;
  /**
   * Calls `write`, in which the user changes a file. Without this, the change could count as the work of a chat whose
   * command is running at the same time. If the user's edits replace lines that the chat has changed, `editedFrom` is the
   * new text without these edits. The chat's changes to those lines are then gone, and don't count as edits by the user. If
   * the user takes these edits back, it's the text that has the chat's changes again.
   */
  writeForUser(filePath: string, write: () => Promise<void>, editedFrom?: string): Promise<void>;
  /** Call this before a window reads the file, so that it doesn't show what is about to be changed again. */
  willBeShown(filePath: string): Promise<void>;
  /**
   * Call this when the user has renamed a file or folder in Vantre. The reviews then know the files by their new paths,
   * so that the user can still revert what a chat has changed in them.
   */
  followRename(from: string, to: string): Promise<void>;
  /** Like `followRename`, for a file that another program seems to have renamed. */
  followOthersRename(from: string, to: string): Promise<void>;
  findAgain: FindAgain;
  /** Returns where a file is now that was at `path` before it or its folder was renamed. */
  presentPath(path: string): string;
  /** Like `presentPath`, for a file that a chat names. If the chat has changed the file, this also knows it after a restart. */
  placeOfNamed(path: string, chatId?: string): Promise<string>;
  /** Returns all paths that a commit of the file must take, if it or its folder was renamed. */
  pathsOf(path: string): string[];
  /** Whether the file is as the user left it when they last accepted or reverted changes of the chat. */
  isAsReviewed(chatId: string, filePath: string): Promise<boolean>;
  /** Call this before a command of the chat starts, so that earlier changes don't count as the command's work. */
  beginCommand(chatId: string): Promise<void>;
  /** Call the returned function to end this. */
  followWrites(follower: WriteFollower): () => void;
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
   * isn't told what the user has decided. If `work` undoes reverts, `undone` are the ids of their snapshots.
   */
  decide<Result>(
    chatId: string,
    work: (chat: ReviewedChat) => Promise<Result>,
    isUntold?: boolean,
    undone?: readonly string[],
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
  replacePaths(chatIds: string[], rename: (text: string) => string): Promise<void>;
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
  /** Called when an agent has changed the file, also with a command. */
  written?(file: ChatFile): void;
  /**
   * Called when an agent's tool has written the file, or the review after a decision of the user. `before` is missing if
   * there was no file.
   */
  rewritten?(file: ChatFile, before?: Stats): void;
  /** Called when the user has reverted all changes of the chat in the file, or all those of its last reply. */
  reverted?(file: ChatFile): void;
  /** Called before the user or a chat's tool writes these files. `writers` are the reviews of that chat. */
  othersWrite?(paths: ReadonlySet<string>, writers: readonly string[]): Promise<void>;
  /** Called before a window reads the file. The window waits until the returned promise resolves. */
  willBeShown?(filePath: string): Promise<void>;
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
  reportDamage: TellUser;
  /** where files are sought that somebody has moved; by default nowhere */
  searched?: SearchedFolders;
}

const REST_MS = 7 * 24 * 60 * 60 * 1000;

export function createFileChanges({ windows, threads, searched, ...options }: Options): FileChanges {
  /** Lets only one chat, or the user, write a file at a time. Otherwise nobody could tell who has changed what. */
  const inFileOrder = createQueues();
  const followers = new Set<WriteFollower>();
  const noteReverted = (file: ChatFile) => followers.forEach((follower) => void follower.reverted?.(file));
  const findAgain = createFindAgain(threads, searched);
  const reviews = openReviews({
    windows,
    threads,
    ...options,
    followWrite,
    noteReverted,
    findAgain,
    followMoves: (renamed) => {
      for (const { from, to } of renamed) renames.byOthers(from, to).catch(() => {});
    },
  });
  const { which, opened, review, reviewEach } = reviews;
  const renames = followRenames(reviews, windows);

  /** Runs `write`, which writes the file for an agent's tool or for the chat's review. */
  async function followWrite(file: ChatFile, write: () => Promise<void>): Promise<void> {
    const before = await stat(file.filePath).catch(() => undefined);
    await write();
    for (const follower of followers) follower.rewritten?.(file, before);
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
      for (const [id, chat] of [...opened]) {
        if (writers.includes(id) || !(await chat.catch(() => null))?.runningCommands) continue;
        await review(id, async (chat) => {
          for (const row of unrevertedRows(chat)) if (paths.has(row.filePath)) await work(chat, row);
        }).catch(() => {});
      }
    };
    for (const follower of followers) await follower.othersWrite?.(paths, writers).catch(() => {});
    await forChatsAtWork(noteMixedWork);
    const result = await write();
    await forChatsAtWork(moveToBaseline);
    return result;
  }

  return {
    review,
    takeNews: async (chatId) => {
      const chat = await opened.get(await which.of(chatId))?.catch(() => undefined);
      if (!chat) return [];
      const telling = randomUUID();
      const news = await chat.snapshots.takeNews(telling);
      if (news.length) await chat.snapshots.noteTold(telling);
      return news;
    },
    decide: async (name, work, isUntold = false, undone = []) => {
      const id = await which.of(name);
      const { rows } = await review(id, async ({ snapshots }) => snapshots);
      const putBack = rows.filter(({ snapshotId }) => undone.includes(snapshotId));
      // A revert first writes the files and then renames them, so its undo begins with the names.
      const { renamed } = await renames.byReview(id, putBack, true);
      const files = new Set(rows.map(({ filePath }) => filePath));
      const reverted = new Set(rows.filter((row) => row.reverted && !putBack.includes(row)));
      const unstage = putBack.length ? undefined : await noteStaged(files).catch(() => undefined);
      const chatId = chatOf(id);
      const writeAndRename = async () => {
        const result = await decideInBoth(reviews, id, files, work, isUntold);
        const newlyReverted = rows.filter((row) => row.reverted && !reverted.has(row));
        const back = await renames.byReview(id, newlyReverted);
        renamed.push(...back.renamed);
        const refused = back.refused.map(({ snapshotId }) => snapshotId);
        if (refused.length)
          await decideInBoth(reviews, id, files, (chat) => undoReverts(chat, refused), isUntold);
        if (renamed.length && !isUntold)
          await reviews.reviewWithoutCommits(chatId, async ({ snapshots }) => {
            snapshots.noteRenames(renamed);
            await snapshots.save();
          });
        await unstage?.().catch(() => {});
        return result;
      };
      return besideCommands(files, writeAndRename, [id, chatId]);
    },
    beginReply: (chatId) =>
      void which.allOf(chatId).then(async ([, reply]) => {
        if (reply && reviews.isStored(reply)) await review(reply, beginAnew);
      }),
    share: which.share,
    followWrites: (follower) => {
      followers.add(follower);
      return () => void followers.delete(follower);
    },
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
          const ids = await which.allOf(chatId);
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
      const renamed = await renames.byCommand(chatId, moved, placed);
      const files = joinMoves(placed, renamed);
      await reviewEach(chatId, async (chat) => {
        if (files.length) await noteCommandWrites(chat, files);
        for (const rename of wholeRenames(renamed)) await noteMove(chat, rename);
        if (renamed.length) await chat.saveAndTell();
        if (source !== "unknown") await noteOthersWorkAfterCommand(chat, source === "git");
      });
      for (const { filePath, before } of placed) {
        // Builds also write files anew as they were.
        if (before && (await readFile(filePath).catch(() => null))?.equals(before)) continue;
        for (const follower of followers) follower.written?.({ chatId, filePath });
      }
    },
    presentPath: renames.presentPath,
    placeOfNamed: async (path, chatId) => {
      const place = await placeOf(path);
      const isOfPlace = ({ formerPaths }: Snapshot) => formerPaths?.includes(place);
      const known =
        chatId && reviews.isStored(await which.of(chatId))
          ? await review(chatId, async ({ snapshots }) => snapshots.rows.findLast(isOfPlace))
          : undefined;
      return known?.filePath ?? renames.presentPath(path);
    },
    pathsOf: renames.pathsOf,
    followRename: renames.byUser,
    followOthersRename: renames.byOthers,
    findAgain,
    isAsReviewed: async (chatId, filePath) => {
      const path = await placeOf(filePath);
      const hash = await readHash(path);
      let isReviewed = false;
      await reviewEach(chatId, async ({ snapshots }) => {
        const row = snapshots.rows.findLast((known) => known.filePath === path);
        if (row?.reviewed === hash) isReviewed = true;
      });
      return isReviewed;
    },
    beginCommand: async (chatId) => {
      const copies: CopiesOfMoved = new Map();
      for (const follower of followers) await follower.mayWrite?.(chatId, "command");
      return reviewEach(chatId, async (chat) => {
        try {
          for (const row of unrevertedRows(chat)) await noteOthersWork(chat, row);
          await keepMoved(chat, copies);
        } finally {
          if (!chat.runningCommands++) chat.commandsBegan = Date.now();
        }
      });
    },
    writeForUser: async (filePath, write, editedFrom) => {
      const path = await placeOf(filePath);
      const eachRow = async (note: (chat: ReviewedChat, row: Snapshot) => Promise<void>) => {
        for (const id of [...opened.keys()])
          await review(id, async (chat) => {
            for (const row of unrevertedRows(chat)) if (row.filePath === path) await note(chat, row);
          });
      };
      const writeAndNote = async () => {
        if (editedFrom === undefined) return write();
        await eachRow(noteOthersWork);
        await write();
        await eachRow((chat, row) => noteWhatIsLeft(chat, row, editedFrom));
      };
      await inFileOrder(path, () => besideCommands(new Set([path]), writeAndNote));
    },
    willBeShown: async (filePath) => {
      const path = await placeOf(filePath);
      await Promise.all(Array.from(followers, (follower) => follower.willBeShown?.(path)));
    },
    checkAfterCommand: (chatId) =>
      reviewEach(chatId, (chat) => {
        chat.runningCommands = Math.max(0, chat.runningCommands - 1);
        return noticeChanges(chat, "currentChatWrite");
      }),
    watch: reviews.watch,
    replacePaths: async (chatIds, rename) => {
      const ids = new Set((await Promise.all(chatIds.map(which.allOf))).flat());
      for (const id of ids) {
        if (!reviews.isStored(id)) continue;
        await reviews.whileClosed(id, () => renameIn([reviews.listOf(id)], rename));
        // Copied files are new ones. The review has to know them before somebody moves them again.
        await review(id, async () => {});
      }
    },
    forget: async (chatId) => {
      for (const id of await which.leave(chatId)) {
        if (!opened.has(id) && !reviews.isStored(id)) continue;
        await review(id, async ({ snapshots, changed }) => {
          await snapshots.removeAll();
          changed();
        });
      }
    },
    clearSettled: async () => {
      for (const id of await reviews.listStored()) {
        const list = await stat(reviews.listOf(id)).catch(() => null);
        if (!list || Date.now() - list.mtimeMs < REST_MS || opened.has(id)) continue;
        // `review` also forgets the files whose changes the user has committed in the meantime.
        await review(id, async (chat) => {
          for (const row of unrevertedRows(chat)) if (row.completed) await chat.snapshots.forget(row);
          if (!chat.runningCommands && !chat.beingWritten.size) opened.delete(id);
        }).catch(() => {});
        await letOthersRun();
      }
    },
  };
}
