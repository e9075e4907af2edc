import type { RevertResult } from "../../contract";
import { writeProjectFile } from "../files/disk/writeFile";
import { readBaseline } from "./listChanges";
import { removeMadeFolders } from "./madeFolders";
import { readContent } from "./readContent";
import { hashOf, openRows, type ReviewedChat, readUntouched, rowOf } from "./reviewedChat";

/** Puts the file back to its very bytes from before the chat; one that the chat made goes. */
export async function revertFile(chat: ReviewedChat, filePath: string): Promise<RevertResult> {
  const { snapshots } = chat;
  const row = rowOf(chat, filePath);
  const current = await readUntouched(chat, row);
  const { snapshotId, createdAt, baselineExisted, baselineMode } = row;
  const baselineContent = (await readBaseline(chat, row))?.text ?? "";

  if (current) await snapshots.keep(snapshotId, "reverted", filePath);
  const baseline = baselineExisted ? await snapshots.read(snapshotId, "baseline") : null;
  await writeProjectFile(filePath, baseline, { mode: baselineMode });
  if (baseline === null) await removeMadeFolders(row);

  row.reverted = { existed: current !== null, mode: current?.mode, at: Date.now() };
  row.lastSeen = hashOf(await readContent(filePath));
  snapshots.noteReview(filePath, false);
  await snapshots.save();
  chat.changed();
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
  for (const { filePath, isMixed } of openRows(chat)) {
    const left = { reverted: false, filePath, previousOnDiskContent: null };
    results.push(
      isUnseen && isMixed
        ? { ...left, isMixed }
        : await revertFile(chat, filePath).catch((error) => ({ ...left, reason: String(error) })),
    );
  }
  return results;
}
