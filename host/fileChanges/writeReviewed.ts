import { basename } from "node:path";
import type { ReviewWriteResult } from "../../contract";
import { writeProjectFile } from "../files/disk/writeFile";
import { type ReviewedChat, readUntouched, rowOf } from "./reviewedChat";
import { noteOwnWrite } from "./setOthersAside";
import type { Snapshot } from "./snapshots";

/** Writes the text that the user's decisions leave of a file. */
export async function writeReviewed(
  chat: ReviewedChat,
  filePath: string,
  content: string,
): Promise<ReviewWriteResult> {
  const row = rowOf(chat, filePath);
  const current = await readUntouched(chat, row);
  const previousOnDiskContent = current?.text ?? null;
  if (content !== (current?.text ?? "")) {
    if (current && !current.isExact)
      throw new Error(`${basename(filePath)} isn't plain UTF-8 text; it can only be kept or put back whole.`);
    // Nothing is left of a file that the chat made, or that wasn't there when the review last wrote it.
    const isGone = content === "" && (!row.baselineExisted || row.wasMissing);
    await writeProjectFile(filePath, isGone ? null : content, {
      mode: current ? undefined : row.baselineMode,
    });
    row.wasMissing = current === null;
    await noteOwnWrite(chat, row);
    await chat.snapshots.save();
    chat.changed();
  }
  return { written: true, filePath, previousOnDiskContent };
}

/** Accepts many files at once. Those written count as reviewed; one that fails doesn't keep the others. */
export async function writeAllReviewed(
  chat: ReviewedChat,
  files: { filePath: string; content: string }[],
): Promise<ReviewWriteResult[]> {
  const results: ReviewWriteResult[] = [];
  for (const { filePath, content } of files) {
    try {
      results.push(await writeReviewed(chat, filePath, content));
      rowOf(chat, filePath).completed = true;
    } catch {
      results.push({ written: false, filePath, previousOnDiskContent: null });
    }
  }
  await chat.snapshots.save();
  chat.changed();
  return results;
}

export async function setCompleted(chat: ReviewedChat, filePath: string, completed: boolean): Promise<void> {
  rowOf(chat, filePath).completed = completed;
  await chat.snapshots.save();
  chat.changed();
}

/** Forgets the reviewed files and answers their paths. */
export async function clearCompleted(chat: ReviewedChat): Promise<string[]> {
  const done = chat.snapshots.rows.filter((row: Snapshot) => row.completed && !row.reverted);
  for (const row of done) await chat.snapshots.forget(row);
  if (done.length > 0) chat.changed();
  return done.map(({ filePath }) => filePath);
}
