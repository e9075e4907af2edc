import { createHash } from "node:crypto";
import { writeProjectFile } from "../disk/writeFile";
import { noteOutcome, readBaseline } from "./accepted";
import { removeMadeFolders } from "./madeFolders";
import { noteOwnWrite } from "./noteWork";
import { readContent } from "./readContent";
import { hashOf, type ReviewedChat, readUntouched } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

interface ReviewWrite {
  /** null deletes the file */
  content: string | Buffer | null;
  mode?: number;
  /** the snapshot's fields once the file is written */
  becomes: Pick<Snapshot, "decisions" | "reverted">;
}

export const hashOfBytes = (content: string | Buffer | null): string | null =>
  content === null ? null : createHash("sha256").update(content).digest("hex");

/**
 * Notes in the file's snapshot what will be written. After a crash, `settleWrites` compares the file with this note to
 * find out whether the write was made.
 */
export function noteWrite(row: Snapshot, hash: string | null, becomes: ReviewWrite["becomes"]): void {
  row.underWay = { hash, ...becomes };
}

/**
 * Carries out a write that `noteWrite` has noted. Saving the note took time, so the file is checked again for changes
 * by others.
 */
export async function carryOut(
  chat: ReviewedChat,
  row: Snapshot,
  { content, mode, becomes }: ReviewWrite,
): Promise<void> {
  try {
    await writeProjectFile(row.filePath, content, { mode, check: () => readUntouched(chat, row) });
  } finally {
    row.underWay = undefined;
  }
  if (content === null) await removeMadeFolders(row);
  Object.assign(row, becomes);
}

/** Saves the notes of these writes. If that fails, it throws, and none of the writes may be made. */
export async function saveNotes({ snapshots }: ReviewedChat, rows: readonly Snapshot[]): Promise<void> {
  try {
    await snapshots.save();
  } catch (error) {
    for (const row of rows) row.underWay = undefined;
    throw error;
  }
}

export async function writeNoted(chat: ReviewedChat, row: Snapshot, write: ReviewWrite): Promise<void> {
  const { content, becomes } = write;
  noteWrite(row, hashOfBytes(content), becomes);
  await saveNotes(chat, [row]);
  await carryOut(chat, row, write);
}

/** Corrects the snapshots after a crash. Each file was written either completely or not at all. */
export async function settleWrites(chat: ReviewedChat): Promise<void> {
  const { snapshots } = chat;
  const cutOff = snapshots.rows.filter(({ underWay }) => underWay);
  for (const row of cutOff) {
    const { hash, decisions, reverted } = row.underWay as NonNullable<Snapshot["underWay"]>;
    row.underWay = undefined;
    const present = hashOf(await readContent(row.filePath));
    if (present !== hash) {
      // The snapshot was taken for a write that was never made.
      const isNeedless = row.written === undefined && present === hashOf(await readBaseline(chat, row));
      if (isNeedless) await snapshots.forget(row);
      continue;
    }
    const isNews = hash !== row.lastSeen && Boolean(reverted) !== Boolean(row.reverted);
    const before = row.lastSeen;
    Object.assign(row, { decisions, reverted });
    await noteOwnWrite(chat, row);
    if (isNews) await noteOutcome(chat, row, before);
  }
  if (cutOff.length) await snapshots.save();
}
