import type { RevertedFile, RevertResult } from "../../contract";
import { readBaseline } from "./listChanges";
import { readContent } from "./readContent";
import { hashOf, openRows, type ReviewedChat, readUntouched, rowOf } from "./reviewedChat";
import { writeNoted } from "./writeNoted";

/** Puts the file back to its very bytes from before the chat; one that the chat made goes. */
export async function revertFile(chat: ReviewedChat, filePath: string): Promise<RevertResult> {
  const result = await takeBack(chat, filePath, Date.now());
  await chat.snapshots.save();
  chat.changed();
  return result;
}

async function takeBack(chat: ReviewedChat, filePath: string, at: number): Promise<RevertResult> {
  const { snapshots } = chat;
  const row = rowOf(chat, filePath);
  const current = await readUntouched(chat, row);
  const { snapshotId, createdAt, baselineExisted, baselineMode } = row;
  const baselineContent = (await readBaseline(chat, row))?.text ?? "";

  if (current) await snapshots.keep(snapshotId, "reverted", filePath);
  const baseline = baselineExisted ? await snapshots.read(snapshotId, "baseline") : null;
  const reverted = { existed: current !== null, mode: current?.mode, at };
  await writeNoted(chat, row, {
    content: baseline,
    mode: baselineMode,
    becomes: { reverted, decisions: row.decisions },
  });
  row.lastSeen = hashOf(await readContent(filePath));
  // Of a file whose changes were all rejected before, nothing is left to take back.
  if (hashOf(current) !== row.lastSeen) snapshots.noteReview(filePath, false);
  return {
    reverted: true,
    filePath,
    previousOnDiskContent: current?.text ?? null,
    deletedRow: { baselineContent, baselineExisted, createdAt, snapshotId },
  };
}

/** A file that can't be put back doesn't keep the others. Unseen, one that holds somebody else's work stays. */
export async function revertAll(chat: ReviewedChat, isUnseen = false): Promise<RevertResult[]> {
  const results: RevertResult[] = [];
  const at = Date.now();
  for (const { filePath, isMixed } of openRows(chat)) {
    const left = { reverted: false, filePath, previousOnDiskContent: null };
    results.push(
      isUnseen && isMixed
        ? { ...left, isMixed }
        : await takeBack(chat, filePath, at).catch((error) => ({ ...left, reason: String(error) })),
    );
  }
  await chat.snapshots.save();
  chat.changed();
  return results;
}

/** The reverts that can be undone, for windows that didn't make them. Of a file's, only the last one can. */
export async function listReverts({ snapshots }: ReviewedChat): Promise<RevertedFile[]> {
  const latest = new Map(snapshots.rows.map((row) => [row.filePath, row]));
  const reverts: RevertedFile[] = [];
  for (const row of snapshots.rows) {
    const { snapshotId, filePath, reverted, decisions = {}, lastSeen } = row;
    if (!reverted) continue;
    const isUntouched = latest.get(filePath) === row && hashOf(await readContent(filePath)) === lastSeen;
    reverts.push({ snapshotId, filePath, at: reverted.at ?? 0, decisions, isUntouched });
  }
  return reverts;
}
