import { isInside } from "../disk/followLinks";
import { inEncodingOf } from "../disk/writeFile";
import { noteOutcome, readBaseline, settleDecisions } from "./accepted";
import { keepUsersVersion } from "./keepUsersVersion";
import { noteOthersWork, noteOwnWrite } from "./noteWork";
import { readContent } from "./readContent";
import { changedMeanwhile, hashOf, type ReviewedChat, readUntouched, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { fileChangeTasks } from "./threadTasks";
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
    const isEarlier = row?.reverted?.isEarlier;
    const restored = await putBack(chat, row).then(
      () => true,
      () => false,
    );
    // An earlier reply wrote this file, so it doesn't belong in the review of the latest reply.
    if (isEarlier && restored) await chat.snapshots.forget(row);
    results.push({ filePath: row?.filePath ?? "", restored });
  }
  await chat.saveAndTell();
  return results;
}

async function putBack(chat: ReviewedChat, row?: Snapshot): Promise<void> {
  if (!row?.reverted || row.reverted.isOvertaken) throw new Error("There is no revert to undo.");
  const { filePath, renamed } = row;
  const hasOldName = renamed && isInside(filePath, renamed.from) && !isInside(filePath, renamed.to);
  if (hasOldName) throw new Error("The name that the chat had given the file is taken.");
  await takeInChanges(chat, row);
  const before = hashOf(await readUntouched(chat, row));
  const { existed, mode } = row.reverted;
  const content = existed ? await chat.snapshots.read(row.snapshotId, "reverted") : null;
  const open = await findOpen(chat, row);
  const becomes = { reverted: undefined, decisions: open.decisions };
  await writeNoted(chat, open, { content, mode, becomes });
  // What a notice says of the revert isn't true any more.
  chat.tellUser("", filePath);
  open.completed = false;
  chat.justDecided.add(open);
  await noteOwnWrite(chat, open);
  await noteOutcome(chat, open, before);
  if (open === row) return;
  row.reverted = undefined;
  await chat.snapshots.forget(row);
}

/**
 * The user may have reverted only some of the file's changes. The others are then still under review, in a snapshot of
 * their own. This returns that snapshot, so that the changes that are put back join them. Otherwise it returns `row`.
 */
async function findOpen(chat: ReviewedChat, row: Snapshot): Promise<Snapshot> {
  const open = unrevertedRows(chat).find(({ filePath }) => filePath === row.filePath);
  if (!open) return row;
  open.completed = false;
  await noteOthersWork(chat, open);
  await settleDecisions(chat, open);
  open.lastSeen = row.lastSeen;
  return open;
}

/**
 * If a reverted file has changed since, adds these changes to both of its stored texts: the one with the chat's changes
 * and the one without them. Where both have changed the same lines of a document, those of the chat come back, and the
 * document is also kept as it is now. Throws if that happens in any other file.
 */
async function takeInChanges(chat: ReviewedChat, row: Snapshot): Promise<void> {
  const { snapshots, threads } = chat;
  const { filePath } = row;
  const current = await readContent(filePath);
  if (hashOf(current) === row.lastSeen) return;
  if (row.isOnlyMoved) {
    // Only its name comes back, so nothing that was changed gets lost.
    row.lastSeen = hashOf(current);
    return;
  }
  await settleDecisions(chat, row);
  const left = await readBaseline(chat, row);
  const wanted = row.reverted?.existed
    ? await readContent(snapshots.pathOf(row.snapshotId, "reverted"))
    : null;
  if (!wanted || !current) throw changedMeanwhile(row);
  /** With `wantedWins`, the chat's lines come back where both have changed the same. */
  const merge = async (wantedWins: boolean) => {
    if (!left?.isExact || !wanted.isExact || !current.isExact) return null;
    const texts = { wanted: wanted.text, common: left.text, current: current.text };
    return threads.run(fileChangeTasks.mergeTexts, filePath, texts, wantedWins);
  };
  let merged = await merge(false);
  if (merged === null) {
    if (!(await keepUsersVersion(chat, filePath))) throw changedMeanwhile(row);
    merged = await merge(true);
  }
  if (merged !== null)
    await snapshots.replace(row.snapshotId, "reverted", await inEncodingOf(filePath, merged));
  await snapshots.keep(row.snapshotId, "baseline", filePath);
  row.lastSeen = current.hash;
}
