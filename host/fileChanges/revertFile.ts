import { basename } from "node:path";
import { hostText, type RevertedFile, type RevertResult } from "../../contract";
import { versionsOf } from "../disk/keepVersion";
import { inEncodingOf } from "../disk/writeFile";
import { isAcceptedInPart, noteOutcome, readAccepted, readBaseline, readBaselineHash } from "./accepted";
import { keepPresent, keepUsersVersion } from "./keepUsersVersion";
import { noteOthersWork } from "./noteWork";
import { losesOthersLines } from "./othersLines";
import { type Content, holdsConflict, readHash } from "./readContent";
import { backwards, movedPath } from "./renames";
import { hashOf, isChanged, type ReviewedChat, readUntouched, rowOf, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import { carryOut, noteWrite, saveNotes } from "./writeNoted";

/** Reverts the chat's changes to a file, except those that the user accepted. */
export async function revertFile(chat: ReviewedChat, filePath: string): Promise<RevertResult> {
  const [result] = await takeBack(chat, [filePath]);
  if (result.reason) throw new Error(result.reason);
  return result;
}

interface Revert {
  row: Snapshot;
  current: Content | null;
  accepted: string | Buffer | null;
  becomes: Pick<Snapshot, "decisions" | "reverted">;
  /** the file is deleted, but holds changes of the user */
  isToTrash: boolean;
  keptVersion?: string;
}

async function beginRevert(chat: ReviewedChat, filePath: string, at: number): Promise<Revert | RevertResult> {
  const { snapshots } = chat;
  const row = rowOf(chat, filePath);
  // The revert restores the baseline, which is the file without the chat's changes. Somebody else may have changed the
  // file too. `noteOthersWork` adds their changes to the baseline, so that the revert keeps them.
  await noteOthersWork(chat, row);
  const current = await readUntouched(chat, row);
  if (holdsConflict(current)) return leftMixed(row);
  const text = await readAccepted(chat, row).catch(() => {
    throw new Error(`The stored text of ${filePath} is gone.`);
  });
  // The chat has made the file. It may since have put the lines of others into words of its own.
  const isToTrash = text === null && current !== null && row.othersLines !== undefined;
  const isLoss = !isToTrash && losesOthersLines(row, current, text);
  let keptVersion = isLoss ? await keepUsersVersion(chat, filePath) : undefined;
  if (isLoss && !keptVersion) return leftMixed(row);
  const accepted = await inEncodingOf(filePath, text, snapshots.pathOf(row.snapshotId, "baseline"));
  // The chat may have only moved the file. Its baseline then already is a copy of it.
  const isAsBefore = hashOf(current) === (await readBaselineHash(chat, row));
  const source = isAsBefore ? snapshots.pathOf(row.snapshotId, "baseline") : filePath;
  if (current) await snapshots.keep(row.snapshotId, "reverted", source);
  // Once the user has worked on a letter, each version of it can be one that they saved while a command ran.
  const isOfUser = current && !current.isExact && (row.mayBeUsers || (await versionsOf(filePath)).length > 0);
  if (current && (row.othersVersion || isOfUser)) {
    const kept = await keepPresent(filePath);
    if (row.othersVersion) {
      keptVersion = kept.path;
      chat.tellUser(hostText("takenBackWhole", kept), filePath, keptVersion);
    }
  }
  const reverted = { existed: current !== null, mode: current?.mode, at };
  const becomes = { reverted, decisions: row.decisions };
  noteWrite(row, accepted, becomes);
  return { row, current, accepted, becomes, isToTrash, keptVersion };
}

async function finishRevert(
  chat: ReviewedChat,
  { row, current, accepted, becomes, isToTrash, keptVersion }: Revert,
): Promise<RevertResult> {
  const { snapshotId, createdAt, baselineExisted, baselineMode: mode, filePath } = row;
  await carryOut(chat, row, { content: accepted, mode, becomes, isToTrash });
  if (isToTrash) chat.tellUser(hostText("changedFileInTrash", { name: basename(filePath) }), filePath);
  chat.justDecided.add(row);
  row.lastSeen = await readHash(filePath);
  await noteOutcome(chat, row, hashOf(current));
  const baselineContent = (await readBaseline(chat, row))?.text ?? "";
  return {
    reverted: true,
    filePath,
    keptVersion,
    previousOnDiskContent: current?.text ?? null,
    deletedRow: { baselineContent, baselineExisted, createdAt, snapshotId },
  };
}

/** Reverts these files. If one of them can't be reverted, the others still are. */
async function takeBack(chat: ReviewedChat, filePaths: readonly string[]): Promise<RevertResult[]> {
  const at = Date.now();
  const begun: (Revert | RevertResult)[] = [];
  const failed = (filePath: string) => (error: unknown) => ({
    ...leftAlone(filePath),
    reason: String(error),
  });
  for (const path of filePaths) begun.push(await beginRevert(chat, path, at).catch(failed(path)));
  await saveNotes(
    chat,
    begun.flatMap((revert) => ("row" in revert ? revert.row : [])),
  );
  const results: RevertResult[] = [];
  for (const revert of begun)
    results.push(
      "row" in revert ? await finishRevert(chat, revert).catch(failed(revert.row.filePath)) : revert,
    );
  await chat.saveAndTell();
  return results;
}

const leftAlone = (filePath: string) => ({ reverted: false, filePath, previousOnDiskContent: null });

const leftMixed = ({ filePath, renamed }: Snapshot): RevertResult => ({
  ...leftAlone(filePath),
  isMixed: true,
  formerPath: renamed && movedPath(filePath, backwards(renamed)),
});

/**
 * Reverts all files except those that the user has finished reviewing. Some reverts happen without the user looking at
 * the files, for example when a reply is replaced by a new one. `isUnseen` is set for these, and then
 * files also stay that changed while a command of the chat was running. Files that the chat had changed before `since`
 * stay too, and those in `left`.
 */
export async function revertAll(
  chat: ReviewedChat,
  isUnseen = false,
  since = 0,
  left: ReadonlySet<Snapshot> = new Set(),
): Promise<RevertResult[]> {
  const rows: Snapshot[] = [];
  for (const row of unrevertedRows(chat))
    if (!row.completed && row.createdAt >= since && (await isChanged(chat, row))) rows.push(row);
  const isLeft = (row: Snapshot) => left.has(row) || (isUnseen && row.isMixed);
  const paths = rows.flatMap((row) => (isLeft(row) ? [] : row.filePath));
  return [...(await takeBack(chat, paths)), ...rows.filter(isLeft).map(leftMixed)];
}

/** Lists the reverted files, so that every window of Vantre can offer to undo a revert. */
export const listReverts = ({ snapshots }: ReviewedChat, withEarlier = false): RevertedFile[] =>
  snapshots.rows.flatMap((row) => {
    const { snapshotId, filePath, reverted } = row;
    if (!reverted || (reverted.isEarlier && !withEarlier)) return [];
    const { at = 0, isOvertaken = false } = reverted;
    const calls = (!isAcceptedInPart(row) && row.calls) || [];
    return [{ snapshotId, filePath, at, isOvertaken, calls }];
  });
