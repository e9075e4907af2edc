import { writeProjectFile } from "../files/disk/writeFile";
import { readContent } from "./readContent";
import { type ReviewedChat, readUntouched } from "./reviewedChat";
import { noteOwnWrite } from "./setOthersAside";

interface Restoring {
  filePath: string;
  snapshotId: string;
  previousOnDiskContent: string | null;
}

/** Undoes a revert: the file is again what the revert replaced, and is under review as before. */
export async function restoreSnapshot(
  chat: ReviewedChat,
  { filePath, snapshotId, previousOnDiskContent }: Restoring,
): Promise<{ restored: boolean }> {
  const { snapshots } = chat;
  const row = snapshots.rows.find((known) => known.snapshotId === snapshotId);
  if (!row?.reverted || row.filePath !== filePath)
    throw new Error(`There is no revert of ${filePath} to undo.`);
  await readUntouched(chat, row);

  const { existed, mode } = row.reverted;
  const kept = existed ? await readContent(snapshots.pathOf(snapshotId, "reverted")) : null;
  // The kept bytes are the file's own; the text that went through a window may not be.
  const content =
    kept && kept.text === previousOnDiskContent
      ? await snapshots.read(snapshotId, "reverted")
      : previousOnDiskContent;
  await writeProjectFile(filePath, content, { mode });

  row.reverted = undefined;
  row.completed = false;
  await noteOwnWrite(chat, row);
  await snapshots.save();
  chat.changed();
  return { restored: true };
}
