import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { createQueues } from "../async/inOrder";
import { isFileName } from "../chats/chatFolder";
import { ignoreMissing } from "../storage/ignoreMissing";
import { createPathWatch, type PathWatch } from "../storage/watchPaths";
import type { Threads } from "../threads/threads";
import type { TellUser } from "../windows/tellUser";
import type { Windows } from "../windows/windows";
import { type FindAgain, followMoved } from "./findAgain";
import { noticeChanges } from "./noticeChanges";
import { readHash } from "./readContent";
import type { Rename } from "./renames";
import { findLog, findRoots } from "./repositories";
import { type ReviewedChat, unrevertedRows } from "./reviewedChat";
import { listOf, openSnapshots, type Snapshot } from "./snapshots";
import { takeUpCommits } from "./takeUpCommits";
import { chatOf, openWhichReview, type WhichReview } from "./whichReview";
import { settleWrites } from "./writeNoted";

/** Work on a review. Nobody else uses the review until the returned promise resolves. */
type Work<Result> = (chat: ReviewedChat) => Promise<Result>;

/** Opens the reviews of all chats, and tells Vantre's windows of changes in them. */
export interface Reviews {
  which: WhichReview;
  /** the reviews that were used since Vantre was started, by their ids */
  opened: Map<string, Promise<ReviewedChat>>;
  /** Returns the ids of all stored reviews. */
  listStored(): Promise<string[]>;
  isStored(id: string): boolean;
  /** the path of the review's list of files */
  listOf(id: string): string;
  /**
   * Runs `work` on the review of a chat, or of a chat's last reply. First notes which files somebody has moved, and what the
   * user has committed.
   */
  review<Result>(name: string, work: Work<Result>): Promise<Result>;
  /** Runs `work` on all reviews of the chat at the same time. This is faster, since they mostly wait for the disk. */
  reviewEach(chatId: string, work: Work<void>): Promise<void>;
  /** Like `review`, but doesn't look for moved files and commits. `id` must be the id of a review. */
  reviewWithoutCommits<Result>(id: string, work: Work<Result>): Promise<Result>;
  /** Runs `work` on both reviews of the chat together, by their ids. The first is that of the whole chat. */
  reviewBoth<Result>(
    chatId: string,
    work: (both: ReadonlyMap<string, ReviewedChat>) => Promise<Result>,
  ): Promise<Result>;
  /** Waits for running work on the review, and then runs `work` while the review isn't open. */
  whileClosed(id: string, work: () => Promise<void>): Promise<void>;
  watch(chatId: string): () => void;
}

interface Options {
  dataDir: string;
  windows: Windows;
  threads: Threads;
  reportDamage: TellUser;
  /** Runs `write`, in which the review of the chat writes the file. */
  followWrite(file: { chatId: string; filePath: string }, write: () => Promise<void>): Promise<void>;
  /** Called when the user has reverted all changes of the chat in the file, or all those of its last reply. */
  noteReverted(file: { chatId: string; filePath: string }): void;
  findAgain: FindAgain;
  /** Called when a review has found out that somebody has moved or renamed these files. */
  followMoves(renamed: readonly Rename[]): void;
}

/** Changes within this time are reported together, so that windows request the new list only once. */
const GATHER_MS = 100;

export function openReviews(options: Options): Reviews {
  const { dataDir, windows, threads, reportDamage, followWrite, noteReverted, findAgain, followMoves } =
    options;
  const inOrder = createQueues();
  const opened: Reviews["opened"] = new Map();
  const gathering = new Map<string, NodeJS.Timeout>();
  const watched = new Set<{ chatId: string; watch: PathWatch }>();
  const folder = join(dataDir, "file-changes");
  const which = openWhichReview(join(folder, "shared.json"), reportDamage);

  async function isLeftByPlan({ filePath, lastSeen }: Snapshot): Promise<boolean> {
    const ofPlans = [...opened].flatMap(([id, review]) => (which.isShared(id) ? review : []));
    for (const { snapshots } of await Promise.all(ofPlans))
      for (const row of snapshots.rows) {
        if (row.filePath !== filePath) continue;
        const isChangedSince = row.own && !row.reverted;
        const left = isChangedSince
          ? await readHash(snapshots.pathOf(row.snapshotId, "ownWritten"))
          : row.lastSeen;
        if (left === lastSeen) return true;
      }
    return false;
  }

  async function open(id: string): Promise<ReviewedChat> {
    if (!isFileName(id)) throw new Error(`"${id}" can't name a chat.`);
    const chat: ReviewedChat = {
      snapshots: await openSnapshots(join(folder, id), reportDamage),
      fileCaptured: (filePath, reason) => {
        for (const chatId of which.namesOf(id))
          windows.broadcast("fcs:captured", { chatId, filePath, reason });
      },
      tellUser: reportDamage,
      isLeftByPlan,
      followWrite: (filePath, write) => followWrite({ chatId: chatOf(id), filePath }, write),
      reverted: (filePath) => {
        for (const name of which.namesOf(id)) noteReverted({ chatId: chatOf(name), filePath });
      },
      changed: () => tellChanged(id),
      saveAndTell: () => chat.snapshots.save().then(chat.changed),
      justDecided: new Set(),
      threads,
      runningCommands: 0,
      commandsBegan: Number.POSITIVE_INFINITY,
      beingWritten: new Set(),
    };
    await settleWrites(chat);
    return chat;
  }

  const reviewWithoutCommits: Reviews["reviewWithoutCommits"] = (id, work) =>
    inOrder(id, async () => {
      const chat = opened.get(id) ?? open(id);
      opened.set(id, chat);
      chat.catch(() => opened.delete(id));
      return work(await chat);
    });

  const review: Reviews["review"] = async (name, work) =>
    reviewWithoutCommits(await which.of(name), async (chat) => {
      await followMoved(chat, findAgain, followMoves).catch(() => {});
      await takeUpCommits(chat).catch(() => {});
      return work(chat);
    });

  function tellChanged(id: string): void {
    void followFiles(id);
    if (gathering.has(id)) return;
    const tell = () => {
      gathering.delete(id);
      for (const chatId of which.namesOf(id)) windows.broadcast("fcs:updated", { chatId });
    };
    gathering.set(id, setTimeout(tell, GATHER_MS).unref());
  }

  /** Watches the files that are in the review now. */
  async function followFiles(id: string): Promise<void> {
    const chat = await opened.get(id);
    const names = which.namesOf(id);
    const listWatches = () => [...watched].filter(({ chatId }) => names.includes(chatId));
    if (!chat || !listWatches().length) return;
    const files = unrevertedRows(chat).map(({ filePath }) => filePath);
    // When the user commits changes, they count as accepted. So git's logs are watched too.
    const logs = await Promise.all((await findRoots(files)).map(findLog));
    await Promise.all(listWatches().map(({ watch }) => watch.set([...files, ...logs])));
  }

  return {
    which,
    opened,
    listStored: async () => (await readdir(folder).catch(ignoreMissing)) ?? [],
    isStored: (id) => existsSync(listOf(join(folder, id))),
    listOf: (id) => listOf(join(folder, id)),
    review,
    reviewEach: async (chatId, work) => {
      const ids = await which.allOf(chatId);
      const ended = await Promise.allSettled(ids.map((id) => review(id, work)));
      for (const end of ended) if (end.status === "rejected") throw end.reason;
    },
    reviewWithoutCommits,
    reviewBoth: async (chatId, work) => {
      const [id, reply] = await which.allOf(chatId);
      return review(id, (chat) => {
        const both = new Map([[id, chat]]);
        return reply ? review(reply, (ofReply) => work(both.set(reply, ofReply))) : work(both);
      });
    },
    whileClosed: (id, work) =>
      inOrder(id, () => {
        opened.delete(id);
        return work();
      }),
    watch: (chatId) => {
      const check = () =>
        void review(chatId, (chat) => noticeChanges(chat, "externalChange")).catch(() => {});
      const entry = { chatId, watch: createPathWatch(check) };
      watched.add(entry);
      // Nobody may have watched the files until now. So this also finds out what has changed in the meantime.
      void which
        .of(chatId)
        .then((id) => review(id, () => followFiles(id)))
        .then(check, () => {});
      return () => {
        watched.delete(entry);
        void entry.watch.set([]);
      };
    },
  };
}
