/**
 * The user reviews the changes that a chat has made to a file, and accepts or rejects each of them. The file's accepted
 * text contains only those of the chat's changes that the user has accepted. If the user reverts the file, it gets this
 * text.
 */

import { type Content, readContent } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/**
 * Reads the file's baseline, which is its text without any of the changes under review. Returns null if there was no
 * file.
 */
export const readBaseline = async ({ snapshots }: ReviewedChat, row: Snapshot): Promise<Content | null> =>
  row.baselineExisted ? readContent(snapshots.pathOf(row.snapshotId, "baseline")) : null;

export const isAcceptedInPart = ({ decisions = {} }: Snapshot): boolean =>
  Object.values(decisions).includes(true);

/** Reads the accepted text, byte for byte. Returns null if there was no file. */
export async function readAccepted(chat: ReviewedChat, row: Snapshot): Promise<string | Buffer | null> {
  const { snapshots, acceptedText } = chat;
  const { snapshotId, baselineExisted, decisions } = row;
  if (!decisions || !isAcceptedInPart(row))
    return baselineExisted ? snapshots.read(snapshotId, "baseline") : null;
  const baseline = await readBaseline(chat, row);
  const proposed = await readContent(snapshots.pathOf(snapshotId, "proposed"));
  const text = await acceptedText(baseline?.text ?? "", proposed?.text ?? "", decisions);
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
  const baseline = (await readBaseline(chat, row))?.hash ?? null;
  chat.snapshots.noteReview({ filePath: row.filePath, present: row.lastSeen, baseline }, before);
}

/** Adds a file's accepted changes to its baseline. The user can decide again on the remaining changes. */
export async function settleDecisions(chat: ReviewedChat, row: Snapshot): Promise<void> {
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
