import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { settleDecisions } from "./accepted";
import { readContent } from "./readContent";
import { hashOf, type ReviewedChat } from "./reviewedChat";
import type { Snapshot } from "./snapshots";

/** Notes that the chat or its review has just written the file. Later changes then count as somebody else's. */
export async function noteOwnWrite({ snapshots }: ReviewedChat, row: Snapshot): Promise<void> {
  const content = await readContent(row.filePath);
  row.lastSeen = hashOf(content);
  await keepAsWritten(snapshots, row, content?.isExact === true);
  row.written = row.lastSeen;
  row.away = undefined;
}

async function keepAsWritten(snapshots: ReviewedChat["snapshots"], row: Snapshot, isText: boolean) {
  if (isText) await snapshots.keep(row.snapshotId, "written", row.filePath);
}

/** Notes changes in the file as somebody else's work, unless a running command of the chat may have made them. */
export async function noteOthersWork(chat: ReviewedChat, row: Snapshot): Promise<void> {
  if (chat.runningCommands === 0) await moveToBaseline(chat, row);
}

/**
 * Notes a change that either a command of the chat or somebody else has made. The user reviews it like the chat's work,
 * but automatic reverts skip the file.
 */
export async function noteWorkBesideCommand(chat: ReviewedChat, row: Snapshot): Promise<void> {
  const hash = hashOf(await readContent(row.filePath));
  if (chat.beingWritten.has(row) || hash === row.written) return;
  row.isMixed = true;
  await settleDecisions(chat, row);
  await noteOwnWrite(chat, row);
}

/** A file that changed less than this ago may be half saved by another program, so it's read again. */
const SAVE_MS = 200;
const MOST_LOOKS = 5;

/**
 * Adds all changes since the chat's last write to the file's baseline, so that the review neither shows nor reverts
 * them. Call this only if somebody else has made them.
 */
export async function moveToBaseline(chat: ReviewedChat, row: Snapshot, looks = 1): Promise<void> {
  const { snapshots } = chat;
  if (row.completed || row.written === undefined || chat.beingWritten.has(row)) return;
  const current = await readContent(row.filePath);
  const hash = hashOf(current);
  if (hash === row.written) return;
  await settleDecisions(chat, row);
  const [baseline, written] = await Promise.all(
    (["baseline", "written"] as const).map((part) => readContent(snapshots.pathOf(row.snapshotId, part))),
  );
  // `git stash` takes the chat's changes away, and `git stash pop` brings them back. Neither is new work.
  const isAway = hash === hashOf(baseline);
  const isKnown = isAway || hash === row.away;
  const merged =
    !isKnown && baseline?.isExact && written?.isExact && current?.isExact && written.hash === row.written
      ? await chat.withOthersChanges(baseline.text, written.text, current.text)
      : null;
  if (merged === null && looks < MOST_LOOKS && (await wasJustChanged(row.filePath))) {
    await pause(SAVE_MS);
    return moveToBaseline(chat, row, looks + 1);
  }
  if (merged !== null) await snapshots.replace(row.snapshotId, "baseline", merged);
  else if (!isKnown) row.isMixed = true;
  await keepAsWritten(snapshots, row, current?.isExact === true);
  row.away = isAway ? row.written : undefined;
  row.written = hash;
  await snapshots.save();
}

/** A deleted file has no time of change, so its folder's is used. */
async function wasJustChanged(filePath: string): Promise<boolean> {
  const stats = await stat(filePath).catch(() => stat(dirname(filePath)).catch(() => null));
  return stats !== null && Math.abs(Date.now() - stats.ctimeMs) < SAVE_MS;
}
