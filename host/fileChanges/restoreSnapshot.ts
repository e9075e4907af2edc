import { isAcceptedInPart } from "./accepted";
import { noteOwnWrite } from "./noteWork";
import { readContent } from "./readContent";
import { hashOf, type ReviewedChat, readUntouched } from "./reviewedChat";
import { writeNoted } from "./writeNoted";

interface Restoring {
  filePath: string;
  snapshotId: string;
  /** the text to put back, or null for no file; if left out, the bytes that the revert replaced */
  previousOnDiskContent?: string | null;
}

export async function restoreSnapshot(
  chat: ReviewedChat,
  restoring: Restoring,
): Promise<{ restored: boolean }> {
  await putBack(chat, restoring);
  await chat.snapshots.save();
  chat.changed();
  return { restored: true };
}

/** Undoes a revert: the file is again what the revert replaced, and is under review as before. */
export async function putBack(
  chat: ReviewedChat,
  { filePath, snapshotId, previousOnDiskContent }: Restoring,
): Promise<void> {
  const { snapshots } = chat;
  const row = snapshots.rows.find((known) => known.snapshotId === snapshotId);
  if (!row?.reverted || row.filePath !== filePath)
    throw new Error(`There is no revert of ${filePath} to undo.`);
  const before = hashOf(await readUntouched(chat, row));

  const { existed, mode } = row.reverted;
  const kept = existed ? await readContent(snapshots.pathOf(snapshotId, "reverted")) : null;
  const wanted = previousOnDiskContent === undefined ? (kept?.text ?? null) : previousOnDiskContent;
  // If the kept bytes hold the wanted text, they are written: text alone can't restore a file that isn't plain UTF-8.
  const content = kept && kept.text === wanted ? await snapshots.read(snapshotId, "reverted") : wanted;
  await writeNoted(chat, row, { content, mode, becomes: { reverted: undefined, decisions: row.decisions } });
  row.completed = false;
  chat.reviewed.add(filePath);
  await noteOwnWrite(chat, row);
  if (isAcceptedInPart(row)) snapshots.notePartialReview(filePath, before, row.lastSeen);
  else if (before !== row.lastSeen) snapshots.noteReview(filePath, true);
}
