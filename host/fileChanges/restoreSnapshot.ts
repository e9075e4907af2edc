import { isAcceptedInPart } from "./accepted";
import { readContent } from "./readContent";
import { hashOf, type ReviewedChat, readUntouched } from "./reviewedChat";
import { noteOwnWrite } from "./setOthersAside";
import { writeNoted } from "./writeNoted";

interface Restoring {
  filePath: string;
  snapshotId: string;
  /** nothing for the very bytes that the revert replaced */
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
  // The kept bytes are the file's own; the text that went through a window may not be.
  const content = kept && kept.text === wanted ? await snapshots.read(snapshotId, "reverted") : wanted;
  await writeNoted(chat, row, { content, mode, becomes: { reverted: undefined, decisions: row.decisions } });
  row.completed = false;
  chat.decided.add(filePath);
  await noteOwnWrite(chat, row);
  if (isAcceptedInPart(row)) snapshots.notePartialReview(filePath, before, row.lastSeen);
  else if (before !== row.lastSeen) snapshots.noteReview(filePath, true);
}
