/**
 * The user reviews the changes that a chat has made to a file, and accepts or rejects each of them. The file's accepted
 * text contains only those of the chat's changes that the user has accepted. If the user reverts the file, it gets this
 * text.
 */

import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { stat } from "node:fs/promises";
import type { AcceptedMap } from "../../contract";
import { type Content, readContent, readHash } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { fileChangeTasks } from "./threadTasks";

/**
 * Reads the file's baseline, which is its text without any of the changes under review. Returns null if there was no
 * file.
 */
export const readBaseline = async ({ snapshots }: ReviewedChat, row: Snapshot): Promise<Content | null> =>
  row.baselineExisted ? readContent(snapshots.pathOf(row.snapshotId, "baseline")) : null;

/** Returns the hash of the file's baseline, or null if there was no file. */
export const readBaselineHash = async ({ snapshots }: ReviewedChat, row: Snapshot): Promise<string | null> =>
  row.baselineExisted ? readHash(snapshots.pathOf(row.snapshotId, "baseline")) : null;

export const isAnyRejected = (decisions: AcceptedMap = {}): boolean =>
  Object.values(decisions).includes(false);

export const isAcceptedInPart = ({ decisions = {} }: Snapshot): boolean =>
  Object.values(decisions).includes(true);

/** Reads the accepted text, byte for byte. Returns null if there was no file. */
export async function readAccepted(chat: ReviewedChat, row: Snapshot): Promise<string | Buffer | null> {
  const { snapshots, threads } = chat;
  const { snapshotId, baselineExisted, decisions } = row;
  if (!decisions || !isAcceptedInPart(row))
    return baselineExisted ? snapshots.read(snapshotId, "baseline") : null;
  const baseline = await readBaseline(chat, row);
  const proposed = await readContent(snapshots.pathOf(snapshotId, "proposed"));
  const texts = [baseline?.text ?? "", proposed?.text ?? ""] as const;
  const text = await threads.run(fileChangeTasks.acceptedText, ...texts, decisions);
  if (text === (proposed?.text ?? "")) return proposed && snapshots.read(snapshotId, "proposed");
  return text;
}

/**
 * Reads the file as it was after the last write, which was made either by the chat or because of the user's decisions.
 */
export const readWritten = async ({ snapshots }: ReviewedChat, { snapshotId, written }: Snapshot) =>
  written ? snapshots.read(snapshotId, "written") : null;

/**
 * Notes that the user's decisions have changed the file, so that the model can be told. `before` is the hash of the
 * text that the file had before this change.
 */
export async function noteOutcome(chat: ReviewedChat, row: Snapshot, before: string | null): Promise<void> {
  row.reviewed = row.lastSeen;
  const baseline = await readBaselineHash(chat, row);
  chat.snapshots.noteReview({ filePath: row.filePath, present: row.lastSeen, baseline }, before);
  if (row.lastSeen === baseline) chat.reverted(row.filePath);
}

/**
 * Adds a file's accepted changes to its baseline. The user can decide again on the remaining changes, and can still put
 * back those that they have rejected.
 */
export async function settleDecisions(chat: ReviewedChat, row: Snapshot): Promise<void> {
  await keepRejected(chat, row);
  await dropDecisions(chat, row);
}

/** Removes a file that the user has finished reviewing. They can still put back the changes that they have rejected. */
export async function forgetReviewed(chat: ReviewedChat, row: Snapshot): Promise<void> {
  await keepRejected(chat, row);
  await chat.snapshots.forget(row);
}

/**
 * Call this before the user's decisions on a file are forgotten. If they have rejected some of its changes, these are kept
 * in a snapshot of their own, like those of a reverted file.
 */
async function keepRejected({ snapshots }: ReviewedChat, row: Snapshot): Promise<void> {
  const { createdAt, filePath, written = null } = row;
  const left = snapshots.pathOf(row.snapshotId, "written");
  const proposed = snapshots.pathOf(row.snapshotId, "proposed");
  // If either text is missing, the rejected change has made or deleted the whole file.
  if (!isAnyRejected(row.decisions) || written === null || !existsSync(left) || !existsSync(proposed)) return;
  const snapshotId = randomUUID();
  await snapshots.keep(snapshotId, "baseline", left);
  await snapshots.keep(snapshotId, "reverted", proposed);
  const reverted = { existed: true, at: (await stat(left)).mtimeMs };
  const kept = { snapshotId, createdAt, filePath, baselineExisted: true, completed: false, reverted };
  snapshots.rows.splice(snapshots.rows.indexOf(row), 0, { ...kept, lastSeen: written });
}

/**
 * Like `settleDecisions`, but the rejected changes can't be put back any more. Call this when the chat has written the file
 * again.
 */
export async function dropDecisions(chat: ReviewedChat, row: Snapshot): Promise<void> {
  if (isAcceptedInPart(row)) await setAccepted(chat, row, await readAccepted(chat, row));
  row.decisions = undefined;
}

export async function setAccepted(
  { snapshots }: ReviewedChat,
  row: Snapshot,
  content: string | Buffer | null,
): Promise<void> {
  if (content !== null) await snapshots.replace(row.snapshotId, "baseline", content);
  row.baselineExisted = content !== null;
  row.calls = row.renamed = row.own = undefined;
}
