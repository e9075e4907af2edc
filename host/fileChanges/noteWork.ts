/**
 * The user reviews the changes that a chat has made to a file. When they reject a change, the review writes the file
 * without it. The functions here are called when the file has changed, and note whose work that was: the chat's, the
 * review's or somebody else's. For this, the host keeps two copies of the file: the "baseline" without the changes
 * under review, and the file as it was "written" last by the chat or the review.
 */

import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { readIdentity } from "../disk/identityOf";
import { inEncodingOf } from "../disk/writeFile";
import { forgetReviewed, readBaselineHash, settleDecisions } from "./accepted";
import { noteOthersLines, readOwn } from "./othersLines";
import { holdsConflict, type ReviewText, readContent, readHash } from "./readContent";
import { hashOf, type ReviewedChat, readHashes, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { fileChangeTasks } from "./threadTasks";

/**
 * Notes that the chat or its review has just written the file. If the file looks different later, somebody else has
 * changed it.
 */
export async function noteOwnWrite({ snapshots }: ReviewedChat, row: Snapshot): Promise<void> {
  const content = await readContent(row.filePath);
  row.lastSeen = hashOf(content);
  row.identity = await readIdentity(row.filePath);
  if (content?.isExact) await snapshots.keep(row.snapshotId, "written", row.filePath);
  row.written = row.lastSeen;
  row.away = row.own = undefined;
}

/**
 * If the file has changed, notes this as somebody else's work. Does nothing while a command of the chat is running,
 * since the command may have made the changes.
 */
export async function noteOthersWork(chat: ReviewedChat, row: Snapshot): Promise<void> {
  if (chat.runningCommands === 0) await moveToBaseline(chat, row);
}

/**
 * Notes a change that was made either by a command of the chat or by somebody else at the same time. The user reviews
 * it like the chat's work. But if the chat's changes are reverted without asking the user, for example because a reply
 * is replaced by a new one, this file stays as it is.
 */
export async function noteMixedWork(chat: ReviewedChat, row: Snapshot): Promise<void> {
  const content = await readContent(row.filePath);
  if (chat.beingWritten.has(row) || hashOf(content) === row.written) return;
  row.isMixed = true;
  if (content && !content.isExact) row.othersVersion = content.hash;
  row.changedAt = Date.now();
  await settleDecisions(chat, row);
  await noteOwnWrite(chat, row);
}

/** If a file changed less than this ago, another program may still be saving it. So it's read again. */
const SAVE_MS = 200;
const MOST_LOOKS = 5;

/**
 * When somebody else has changed the file, this says where the changes under review are now:
 * - "gone": not in the file any more. `git stash` removes them, or the whole file was deleted or renamed.
 * - "back": they were gone, and the file has them again, for example after `git stash pop`.
 * - "none": there weren't any in the file, so the whole text is somebody else's work.
 * - "there": still in the file, beside somebody else's work. Some of their lines may be changed too.
 */
type Whereabouts = "gone" | "back" | "none" | "there";

function findChanges(row: Snapshot, present: string | null, baseline: string | null): Whereabouts {
  if (present === row.away) return "back";
  if (present === null || present === baseline) return "gone";
  return row.written === null || row.written === baseline ? "none" : "there";
}

/**
 * Call this when a command of the chat has ended and its own changes are noted. What else has changed in the files under
 * review is somebody else's work. With `isByGit`, the command has made Git put other versions there, for example with
 * `git merge`. Otherwise changes to the chat's own lines stay open, since a formatter may have made them.
 */
export async function noteOthersWorkAfterCommand(chat: ReviewedChat, isByGit: boolean): Promise<void> {
  // Another command of the chat is still running, and may have made these changes.
  if (chat.runningCommands > 1) return;
  for (const [row, hash] of await readHashes(unrevertedRows(chat))) {
    if (hash === row.written) continue;
    if (row.completed && isByGit) await forgetReviewed(chat, row);
    else await moveToBaseline(chat, row, isByGit);
    chat.changed();
  }
}

/**
 * If somebody else has changed the file since the chat's last write, adds these changes to the baseline, so that the
 * review neither shows nor reverts them. If `mayOverlap` is false, nothing is done where they have changed the chat's own
 * lines.
 */
export async function moveToBaseline(
  chat: ReviewedChat,
  row: Snapshot,
  mayOverlap = true,
  looks = 1,
): Promise<void> {
  const { snapshots } = chat;
  if (row.completed || row.written === undefined || chat.beingWritten.has(row)) return;
  if ((await readHash(row.filePath)) === row.written) return;
  const current = await readContent(row.filePath);
  const hash = hashOf(current);
  await settleDecisions(chat, row);
  // The baseline of a file that was only moved is gone, now that others have changed the file.
  const baseline = row.isOnlyMoved ? row.written : await readBaselineHash(chat, row);
  let changes = findChanges(row, hash, baseline ?? null);
  // While a merge has conflicts, the file holds both versions. Only the settled text tells what is left of the chat's.
  if (changes !== "none" && holdsConflict(current)) return;
  const canBeThere = changes !== "none" || (row.away !== undefined && row.own);
  let merged = canBeThere ? await addToBaseline(chat, row, current) : null;
  // If taking the chat's changes out of the file leaves it as it is, they aren't there.
  if (merged !== null) changes = merged === current?.text ? "gone" : "there";
  if (changes === "there" && merged === null && !mayOverlap) return;
  const isClear = changes === "none" || (changes === "there" && merged !== null);
  if (!isClear && looks < MOST_LOOKS && (await wasJustChanged(row.filePath))) {
    await pause(SAVE_MS);
    return moveToBaseline(chat, row, mayOverlap, looks + 1);
  }
  // Others may have written in this text before it was gone. So their work is told apart from the chat's once more.
  if (changes === "back" && current?.isExact) changes = "there";
  if (changes === "none") {
    await snapshots.keep(row.snapshotId, "baseline", row.filePath);
    row.baselineExisted = true;
    row.isMixed = row.othersVersion = undefined;
  } else if (changes === "there" && current && !current.isExact) row.othersVersion = current.hash;
  else if (changes === "there" && row.own?.baselineExisted === false) {
    // What others have added to a file that the chat has made makes no sense without the rest. So the baseline has none of
    // it, and a revert moves the whole file to the trash.
    await noteOthersLines(chat, row, current);
    merged = "";
  } else if (changes === "there" && merged === null) {
    // Somebody else has changed the chat's own lines. Their changes to all other lines can still be told apart.
    await noteOthersLines(chat, row, current);
    merged = await addToBaseline(chat, row, current, true);
  }
  if (merged !== null) {
    await snapshots.replace(row.snapshotId, "baseline", await inEncodingOf(row.filePath, merged));
    // A file that the chat has made has no `baselineMode`. It exists without the chat's changes if others have replaced it.
    row.baselineExisted = merged.trim() !== "" || row.baselineMode !== undefined;
  }
  if (current?.isExact) await snapshots.keep(row.snapshotId, "written", row.filePath);
  if (changes === "gone" && row.away === undefined) row.away = row.written;
  // With "none", the chat's changes can still come back. The user may just have switched to another branch.
  if (changes === "back" || changes === "there") row.away = undefined;
  row.written = hash;
  await snapshots.save();
}

/**
 * Returns the baseline with what somebody else has changed in the file. Where they have changed lines that the chat
 * wrote, the baseline stays as it is if `baselineWins` is true; otherwise the result is null.
 */
export async function addToBaseline(
  chat: ReviewedChat,
  row: Snapshot,
  current: ReviewText | null,
  baselineWins = false,
): Promise<string | null> {
  const own = await readOwn(chat, row, current);
  if (!own || !current) return null;
  const { written, baseline } = own;
  const texts = { wanted: baseline, common: written, current: current.text };
  return chat.threads.run(fileChangeTasks.mergeTexts, row.filePath, texts, baselineWins);
}

/**
 * Notes that only `text` is left of what the chat has written, since the user has replaced the rest, or that they have taken
 * some of it back in. `moveToBaseline` then compares the file with this text.
 */
export async function noteWhatIsLeft(
  { snapshots }: ReviewedChat,
  row: Snapshot,
  text: string,
): Promise<void> {
  if (row.written === undefined) return;
  await snapshots.replace(row.snapshotId, "written", text);
  row.written = await readHash(snapshots.pathOf(row.snapshotId, "written"));
  row.own = undefined;
}

/** For a deleted file, the time at which its folder changed is used. */
async function wasJustChanged(filePath: string): Promise<boolean> {
  const stats = await stat(filePath).catch(() => stat(dirname(filePath)).catch(() => null));
  return stats !== null && Math.abs(Date.now() - stats.ctimeMs) < SAVE_MS;
}
