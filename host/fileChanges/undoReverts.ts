import { inEncodingOf } from "../disk/writeFile";
import { noteOutcome, readBaseline, settleDecisions } from "./accepted";
import { noteOwnWrite } from "./noteWork";
import { readContent } from "./readContent";
import { changedMeanwhile, hashOf, type ReviewedChat, readUntouched } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { writeNoted } from "./writeNoted";

export interface UndoneRevert {
  filePath: string;
  /** false if the file has changed too much since, or can't be written */
  restored: boolean;
}

/**
 * When the user reverts a file, the chat's changes are removed from it. This undoes such reverts: the files get their
 * changes back, and the user can review them again. What somebody has changed since the revert stays.
 */
export async function undoReverts(
  chat: ReviewedChat,
  snapshotIds: readonly string[],
): Promise<UndoneRevert[]> {
  const results: UndoneRevert[] = [];
  for (const snapshotId of snapshotIds) {
    const row = chat.snapshots.rows.find((known) => known.snapshotId === snapshotId);
    const restored = await putBack(chat, row).then(
      () => true,
      () => false,
    );
    results.push({ filePath: row?.filePath ?? "", restored });
  }
  await chat.snapshots.save();
  chat.changed();
  return results;
}

async function putBack(chat: ReviewedChat, row?: Snapshot): Promise<void> {
  if (!row?.reverted || row.reverted.isOvertaken) throw new Error("There is no revert to undo.");
  await takeInChanges(chat, row);
  const before = hashOf(await readUntouched(chat, row));
  const { existed, mode } = row.reverted;
  const content = existed ? await chat.snapshots.read(row.snapshotId, "reverted") : null;
  await writeNoted(chat, row, { content, mode, becomes: { reverted: undefined, decisions: row.decisions } });
  row.completed = false;
  chat.justDecided.add(row);
  await noteOwnWrite(chat, row);
  await noteOutcome(chat, row, before);
}

/**
 * If a reverted file has changed since, adds these changes to both of its stored texts: the one with the chat's changes
 * and the one without them. Throws if both have changed the same lines.
 */
async function takeInChanges(chat: ReviewedChat, row: Snapshot): Promise<void> {
  const { snapshots, withOthersChanges } = chat;
  const current = await readContent(row.filePath);
  if (hashOf(current) === row.lastSeen) return;
  await settleDecisions(chat, row);
  const left = await readBaseline(chat, row);
  const wanted = row.reverted?.existed
    ? await readContent(snapshots.pathOf(row.snapshotId, "reverted"))
    : null;
  const merged =
    left?.isExact && wanted?.isExact && current?.isExact
      ? await withOthersChanges(wanted.text, left.text, current.text)
      : null;
  if (merged === null || !current) throw changedMeanwhile(row);
  await snapshots.replace(row.snapshotId, "reverted", await inEncodingOf(row.filePath, merged));
  await snapshots.keep(row.snapshotId, "baseline", row.filePath);
  row.lastSeen = current.hash;
}
