import { randomUUID } from "node:crypto";
import { settleDecisions } from "./accepted";
import { findMissingFolder } from "./madeFolders";
import { noteOthersWork, noteOwnWrite, noteWorkBesideCommand } from "./noteWork";
import { readContent } from "./readContent";
import { hashOf, openRows, type ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { headOf } from "./takeUpCommits";
import { hashOfBytes, noteWrite, saveNotes } from "./writeNoted";

export interface BegunWrite {
  row: Snapshot;
  /** hash of the file before the write */
  before: string | null;
  /** whether the snapshot was taken for this write */
  isNew: boolean;
  /** the file's earlier snapshot, which is restored if the write fails */
  replaced?: Snapshot;
}

/**
 * Call this before a chat writes a file. It stores the file's present content, with which the user's review later
 * compares the file.
 */
export async function beginChatWrite(
  chat: ReviewedChat,
  filePath: string,
  newContent: string | Buffer | null,
): Promise<BegunWrite> {
  const { snapshots, beingWritten } = chat;
  // Noted before the write, so that after a crash the next start knows who made the write.
  const willBeWritten = (row: Snapshot) => noteWrite(row, hashOfBytes(newContent), {});
  const known = openRows(chat).find((row) => row.filePath === filePath);
  const content = await readContent(filePath);
  const before = hashOf(content);
  if (known && !known.completed) {
    await (chat.runningCommands > 0 ? noteWorkBesideCommand : noteOthersWork)(chat, known);
    willBeWritten(known);
    await saveNotes(chat, [known]);
    beingWritten.add(known);
    return { row: known, before, isNew: false };
  }
  const row: Snapshot = {
    snapshotId: randomUUID(),
    createdAt: Date.now(),
    filePath,
    baselineExisted: content !== null,
    baselineMode: content?.mode,
    head: await headOf(filePath),
    madeFolder: content ? undefined : await findMissingFolder(filePath),
    completed: false,
    lastSeen: before,
  };
  if (content) await snapshots.keep(row.snapshotId, "baseline", filePath);
  const { rows } = snapshots;
  if (known) rows.splice(rows.indexOf(known), 1);
  rows.push(row);
  willBeWritten(row);
  await snapshots.save().catch((error) => {
    rows.splice(rows.indexOf(row), 1, ...(known ? [known] : []));
    throw error;
  });
  beingWritten.add(row);
  return { row, before, isNew: true, replaced: known };
}

export async function finishChatWrite(
  chat: ReviewedChat,
  { row, replaced }: BegunWrite,
  callId?: string,
): Promise<void> {
  chat.beingWritten.delete(row);
  row.underWay = undefined;
  if (replaced) await chat.snapshots.forget(replaced);
  await settleDecisions(chat, row);
  if (callId) row.calls = [...(row.calls ?? []), callId];
  await noteOwnWrite(chat, row);
  chat.snapshots.dropNews(row.filePath);
  chat.fileCaptured(row.filePath, "currentChatWrite");
  await chat.snapshots.save();
  chat.changed();
}

/**
 * Drops the snapshot that was taken for a failed write. If the file has changed nevertheless, the write counts as made.
 */
export async function cancelChatWrite(chat: ReviewedChat, write: BegunWrite): Promise<void> {
  const { row, before, isNew, replaced } = write;
  if (hashOf(await readContent(row.filePath)) !== before) return finishChatWrite(chat, write);
  chat.beingWritten.delete(row);
  row.underWay = undefined;
  if (!isNew) return;
  if (replaced) chat.snapshots.rows.push(replaced);
  await chat.snapshots.forget(row);
}
