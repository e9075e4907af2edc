import { basename } from "node:path";
import { isDeepStrictEqual } from "node:util";
import type { AcceptedMap, ReviewedText, ReviewWriteResult } from "../../contract";
import { forgetReviewed, isAnyRejected, noteOutcome, readBaseline } from "./accepted";
import { keepUsersVersion } from "./keepUsersVersion";
import { readShown, readVersion } from "./listChanges";
import { noteOwnWrite } from "./noteWork";
import { losesOthersLines } from "./othersLines";
import type { Content } from "./readContent";
import { changedMeanwhile, hashOf, type ReviewedChat, readUntouched, rowOf } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { fileChangeTasks } from "./threadTasks";
import { writeNoted } from "./writeNoted";

const storedOf = (decisions: AcceptedMap) => (Object.keys(decisions).length > 0 ? decisions : undefined);

/**
 * In a review, the user accepts or rejects the changes that a chat's agents have made to a file. This writes the file
 * as it is after these decisions. The variable `row` always holds what is stored about one file in the review.
 */
export async function writeReviewed(chat: ReviewedChat, reviewed: ReviewedText): Promise<ReviewWriteResult> {
  const result = await write(chat, reviewed);
  await chat.saveAndTell();
  return result;
}

async function write(chat: ReviewedChat, reviewed: ReviewedText): Promise<ReviewWriteResult> {
  const { filePath, decisions, knownDecisions, version } = reviewed;
  const { snapshots } = chat;
  const row = rowOf(chat, filePath);
  if (knownDecisions && !isDeepStrictEqual({ ...knownDecisions }, { ...row.decisions })) {
    chat.changed();
    throw new Error(`Another window has decided on ${basename(filePath)} meanwhile.`);
  }
  const current = await readUntouched(chat, row);
  // After a decision, the file is written from the copy "proposed". While a command of the chat is running, that copy
  // can lack what somebody has changed since.
  const isCopyOld = row.decisions && row.written !== undefined && hashOf(current) !== row.written;
  // `readUntouched` has made sure that the file is as one of Vantre's windows last saw it. But this window may have
  // seen an older text.
  if (isCopyOld || (version && version !== (await readVersion(chat, row, current)))) {
    chat.changed();
    throw changedMeanwhile(row);
  }
  const previousOnDiskContent = current?.text ?? null;
  const decided = decisions ? storedOf(decisions) : row.decisions;
  const content = reviewed.content ?? (await readWith(chat, row, current, decided));
  if (losesOthersLines(row, current, content) && !(await keepUsersVersion(chat, filePath)))
    return { written: false, isMixed: true, filePath, previousOnDiskContent };
  if (decided && !row.decisions)
    await (current
      ? snapshots.keep(row.snapshotId, "proposed", filePath)
      : snapshots.discard(row.snapshotId, "proposed"));
  if (content !== (current?.text ?? "")) {
    if (current && !current.isExact)
      throw new Error(
        `${basename(filePath)} has an unknown encoding; it can only be kept or put back whole.`,
      );
    // An empty text can mean that the file is to be deleted. This is so if the file didn't exist before the chat's
    // changes. It's also so if the chat had deleted the file, and the user restored it in the review but now wants it
    // deleted after all.
    const isGone = content === "" && (!row.baselineExisted || !(await readShown(chat, row, current)));
    await writeNoted(chat, row, {
      content: isGone ? null : content,
      mode: current ? undefined : row.baselineMode,
      becomes: { decisions: decided, reverted: undefined },
    });
    await noteOwnWrite(chat, row);
    await noteOutcome(chat, row, hashOf(current));
  }
  row.decisions = decided;
  row.completed = reviewed.completed ?? row.completed;
  chat.justDecided.add(row);
  return { written: true, filePath, previousOnDiskContent };
}

/** Returns the file's text without the changes that the user has rejected. */
async function readWith(
  chat: ReviewedChat,
  row: Snapshot,
  current: Content | null,
  decisions: AcceptedMap = {},
): Promise<string> {
  const proposed = (await readShown(chat, row, current))?.text ?? "";
  if (!isAnyRejected(decisions)) return proposed;
  const baseline = (await readBaseline(chat, row))?.text ?? "";
  return chat.threads.run(fileChangeTasks.acceptedText, baseline, proposed, decisions, true);
}

/**
 * Writes many files after the user has decided on all of them at once. If one of them can't be written, the others are
 * written anyway.
 */
export async function writeAllReviewed(
  chat: ReviewedChat,
  files: ReviewedText[],
): Promise<ReviewWriteResult[]> {
  const results: ReviewWriteResult[] = [];
  for (const file of files) {
    try {
      results.push(await write(chat, { completed: true, ...file }));
    } catch (error) {
      const failed = { written: false, previousOnDiskContent: null, reason: String(error) };
      results.push({ ...failed, filePath: file.filePath });
    }
  }
  await chat.saveAndTell();
  return results;
}

export async function setCompleted(chat: ReviewedChat, filePath: string, completed: boolean): Promise<void> {
  const row = rowOf(chat, filePath);
  row.completed = completed;
  chat.justDecided.add(row);
  await chat.saveAndTell();
}

/**
 * When the user has finished reviewing some files, this removes them from the review and returns their paths. Reverted
 * files stay in the review, so that the revert can still be undone.
 */
export async function clearCompleted(chat: ReviewedChat): Promise<string[]> {
  const done = chat.snapshots.rows.filter((row: Snapshot) => row.completed && !row.reverted);
  for (const row of done) await forgetReviewed(chat, row);
  if (done.length > 0) chat.changed();
  return done.map(({ filePath }) => filePath);
}
