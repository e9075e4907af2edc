/**
 * The accepted text of a file is what a revert restores: the file without the chat's changes, except for those that the
 * user has accepted or committed.
 */

import { type Content, readContent } from "./readContent";
import type { ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/** The file without the changes that are under review; null if there was no file. */
export const readBaseline = async ({ snapshots }: ReviewedChat, row: Snapshot): Promise<Content | null> =>
  row.baselineExisted ? readContent(snapshots.pathOf(row.snapshotId, "baseline")) : null;

export const isAcceptedInPart = ({ decisions = {} }: Snapshot): boolean =>
  Object.values(decisions).includes(true);

/** The accepted text, byte for byte; null if there was no file. */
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

/** The file's bytes after the last write by the chat or by the user's review. */
export const readWritten = async ({ snapshots }: ReviewedChat, { snapshotId, written }: Snapshot) =>
  written ? snapshots.read(snapshotId, "written") : null;

/**
 * Notes what the user's review has done to a file, so that the model is told. `before` is the hash of the file's former
 * text.
 */
export async function noteOutcome(chat: ReviewedChat, row: Snapshot, before: string | null): Promise<void> {
  const baseline = (await readBaseline(chat, row))?.hash ?? null;
  chat.snapshots.noteReview({ filePath: row.filePath, present: row.lastSeen, baseline }, before);
}

/** Adds a file's accepted changes to its baseline. The user can decide on the others again. */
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
  row.calls = undefined;
}
