import { basename } from "node:path";
import { inPortions } from "../async/inPortions";
import type { Threads } from "../threads/threads";
import type { TellUser } from "../windows/tellUser";
import { readBaselineHash } from "./accepted";
import { type Content, type ReviewText, readContent, readHash } from "./readContent";
import type { ChatSnapshots, Snapshot } from "./snapshots";

/**
 * In a review, the user accepts or rejects the changes that a chat has made to files. Each chat has two reviews: one
 * with all its changes, and one with those of its last reply.
 */
export interface ReviewedChat {
  snapshots: ChatSnapshots;
  /**
   * Makes Vantre's windows forget the user's decisions on this file. They read the file again after the next `changed`.
   */
  fileCaptured(filePath: string, reason: "currentChatWrite" | "externalChange"): void;
  tellUser: TellUser;
  /** Whether the file is as an agent of a plan has left it, also one that works on another task. */
  isLeftByPlan(row: Snapshot): Promise<boolean>;
  /** Runs `write`, in which the review writes the file. */
  followWrite(filePath: string, write: () => Promise<void>): Promise<void>;
  /** Call this when the user has reverted all changes of this review in the file. */
  reverted(filePath: string): void;
  /** Makes the windows request the list of changes again, after a short delay. */
  changed(): void;
  /** Saves the snapshots, and then does the same as `changed`. */
  saveAndTell(): Promise<void>;
  /**
   * The snapshots of files on which the user has just made or undone a decision in this review. The chat's other review,
   * for its last reply, is told of this a little later.
   */
  justDecided: Set<Snapshot>;
  /** Texts are compared and merged here, see `threadTasks.ts`. */
  threads: Threads;
  /** How many commands of the chat are running. Until they end, any change of a file counts as the chat's. */
  runningCommands: number;
  /** When the first of the running commands began. It stays after their end, and is infinite before the first command. */
  commandsBegan: number;
  /** The snapshots of files that the chat is writing now. */
  beingWritten: Set<Snapshot>;
}

export const hashOf = (content: ReviewText | null): string | null => content?.hash ?? null;

/** All snapshots except those of reverted files, which are only kept so that the user can undo the revert. */
export const unrevertedRows = ({ snapshots }: ReviewedChat): Snapshot[] =>
  snapshots.rows.filter((row) => !row.reverted);

/** Lists the files that the chat has made. Once the user has accepted one, it's theirs. */
export const listMade = (rows: readonly Snapshot[]): string[] =>
  rows.flatMap(({ baselineExisted, completed, filePath }) => (baselineExisted || completed ? [] : filePath));

/** Returns these snapshots with the hash that each file has now, or null for a missing file. */
export const readHashes = (rows: readonly Snapshot[]): Promise<[Snapshot, string | null][]> =>
  inPortions(rows, async (row) => [row, await readHash(row.filePath)]);

/**
 * Whether the file has anything to review and to revert, which can also be just its name. If the chat's changes were
 * committed, or somebody has taken them back, it hasn't.
 */
export async function isChanged(chat: ReviewedChat, row: Snapshot): Promise<boolean> {
  const { baselineExisted, decisions, renamed, away } = row;
  const present = await readHash(row.filePath);
  // The file may have been elsewhere for a moment, for example because of `git stash`.
  if (renamed && renamed.from !== renamed.to && present !== null) return true;
  if (away !== undefined) return false;
  const baseline = await readBaselineHash(chat, row);
  // A file whose stored text is lost counts as changed, so that the user learns that it can't be reverted.
  const isLost = baselineExisted && baseline === null;
  return isLost || decisions !== undefined || present !== baseline;
}

/** The file's snapshot. Throws for a file that the chat hasn't changed, so that the review never writes to it. */
export function rowOf(chat: ReviewedChat, filePath: string): Snapshot {
  const row = unrevertedRows(chat).find((known) => known.filePath === filePath);
  if (!row) throw new Error(`${filePath} isn't among the files that this chat changed.`);
  return row;
}

export const changedMeanwhile = ({ filePath }: Snapshot): Error =>
  new Error(`${basename(filePath)} has changed meanwhile, so it was left as it is.`);

/**
 * Reads the file. Throws if somebody has changed the file since a window last read it, so that no write destroys their
 * work.
 */
export async function readUntouched(chat: ReviewedChat, row: Snapshot): Promise<Content | null> {
  const content = await readContent(row.filePath);
  if (hashOf(content) === row.lastSeen && !chat.beingWritten.has(row)) return content;
  chat.fileCaptured(row.filePath, "externalChange");
  chat.changed();
  throw changedMeanwhile(row);
}
