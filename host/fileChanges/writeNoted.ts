import { basename } from "node:path";
import { hostText } from "../../contract";
import { isOpenElsewhere, OWN_DOCUMENT } from "../disk/documents";
import { inEncodingOf, writeProjectFile } from "../disk/writeFile";
import { moveToTrash } from "../system/trash/moveToTrash";
import { noteOutcome, readBaselineHash } from "./accepted";
import { removeMadeFolders } from "./madeFolders";
import { noteOwnWrite } from "./noteWork";
import { hashOfBytes, readHash } from "./readContent";
import { type ReviewedChat, readUntouched } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/**
 * When the user accepts or reverts what a chat has changed in a file, the file is written again. This describes such a
 * write. The file's `Snapshot` is the stored record of the chat's changes.
 */
interface ReviewWrite {
  /** the file's new content; null deletes the file */
  content: string | Buffer | null;
  mode?: number;
  /** a deleted file goes to the trash */
  isToTrash?: boolean;
  /** these fields of the snapshot are set once the file is written */
  becomes: Pick<Snapshot, "decisions" | "reverted">;
}

/**
 * Notes in the file's snapshot what will be written, before it's written. If the program crashes, `settleWrites` later
 * compares the file with this note, and so finds out whether the write was made.
 */
export function noteWrite(
  row: Snapshot,
  content: ReviewWrite["content"],
  becomes: ReviewWrite["becomes"],
): void {
  row.underWay = { hash: content === null ? null : hashOfBytes(content), ...becomes };
}

/**
 * Makes a write that was noted with `noteWrite`. Others may have changed the file while the note was being saved, so
 * this is checked again.
 */
export async function carryOut(
  chat: ReviewedChat,
  row: Snapshot,
  { content, mode, isToTrash, becomes }: ReviewWrite,
): Promise<void> {
  const check = () => readUntouched(chat, row);
  try {
    const present = await check();
    const isThere = present?.hash === row.underWay?.hash && (mode ?? present?.mode) === present?.mode;
    if (isToTrash) await moveToTrash(row.filePath);
    // The chat may have only moved the file.
    else if (!isThere)
      await chat.followWrite(row.filePath, () => writeProjectFile(row.filePath, content, { mode, check }));
  } finally {
    row.underWay = undefined;
  }
  if (OWN_DOCUMENT.test(row.filePath) && (await isOpenElsewhere(row.filePath)))
    chat.tellUser(hostText("openInOtherProgram", { name: basename(row.filePath) }));
  if (content === null) await removeMadeFolders(row);
  Object.assign(row, becomes);
}

/**
 * Saves the notes that `noteWrite` made in these snapshots. Throws if that fails. The files mustn't be written then.
 */
export async function saveNotes({ snapshots }: ReviewedChat, rows: readonly Snapshot[]): Promise<void> {
  try {
    await snapshots.save();
  } catch (error) {
    for (const row of rows) row.underWay = undefined;
    throw error;
  }
}

export async function writeNoted(chat: ReviewedChat, row: Snapshot, write: ReviewWrite): Promise<void> {
  const baseline = chat.snapshots.pathOf(row.snapshotId, "baseline");
  const content = await inEncodingOf(row.filePath, write.content, baseline);
  noteWrite(row, content, write.becomes);
  await saveNotes(chat, [row]);
  await carryOut(chat, row, { ...write, content });
}

/** After a crash, finds out for each noted write whether it was made, and corrects the snapshot. */
export async function settleWrites(chat: ReviewedChat): Promise<void> {
  const { snapshots } = chat;
  const cutOff = snapshots.rows.filter(({ underWay }) => underWay);
  for (const row of cutOff) {
    const { hash, decisions, reverted } = row.underWay as NonNullable<Snapshot["underWay"]>;
    row.underWay = undefined;
    const present = await readHash(row.filePath);
    if (present !== hash) {
      // If the snapshot was made only for this write, it's deleted, since the write was never made.
      const isNeedless = row.written === undefined && present === (await readBaselineHash(chat, row));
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
