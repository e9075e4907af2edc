import type { ReviewSnapshotEntry, ReviewStats } from "../../contract";
import { forgetReviewed, isAcceptedInPart, readAccepted, readBaseline } from "./accepted";
import { noteOthersWork } from "./noteWork";
import { type Content, readContent, reviewTextOf, stampOf } from "./readContent";
import { backwards, movedPath, type Rename } from "./renames";
import { hashOf, isChanged, type ReviewedChat, unrevertedRows } from "./reviewedChat";
import type { Snapshot } from "./snapshots";
import type { ChangedLines } from "./textDiffs";
import { fileChangeTasks } from "./threadTasks";

export interface ChangeList {
  entries: ReviewSnapshotEntry[];
  knownPaths: string[];
}

/**
 * Lists the files that the chat has changed, including reviewed ones. The user then decides on these changes. If a file
 * has changed since this call, the decision on it is refused.
 */
export async function listChanges(chat: ReviewedChat): Promise<ChangeList> {
  const entries: ReviewSnapshotEntry[] = [];
  let seen = false;
  for (const row of unrevertedRows(chat)) {
    const { entry, hash } = await compare(chat, row);
    if (hash !== row.lastSeen) {
      row.lastSeen = hash;
      seen = true;
      if (!chat.beingWritten.has(row)) {
        chat.fileCaptured(row.filePath, "externalChange");
        if (row.completed) {
          await forgetReviewed(chat, row);
          continue;
        }
      }
    }
    if (entry) entries.push(entry);
  }
  if (seen) await chat.snapshots.save();
  return { entries, knownPaths: unrevertedRows(chat).map(({ filePath }) => filePath) };
}

/**
 * Counts changed files and lines. This runs after every edit, so only files that changed since the last call are
 * compared.
 */
export async function sumChanges(chat: ReviewedChat): Promise<ReviewStats> {
  const rows = unrevertedRows(chat);
  const sum = { rows: rows.length, visible: 0, pendingVisible: 0, totalAdded: 0, totalRemoved: 0 };
  for (const row of rows) {
    const entry = await countRow(chat, row);
    if (!entry) continue;
    sum.visible++;
    if (entry.completed) continue;
    sum.pendingVisible++;
    sum.totalAdded += entry.added;
    sum.totalRemoved += entry.removed;
  }
  return sum;
}

type Count = Pick<ReviewSnapshotEntry, "completed" | "added" | "removed"> | null;

const counts = new WeakMap<Snapshot, { state: string; count: Count }>();

async function countRow(chat: ReviewedChat, row: Snapshot): Promise<Count> {
  const { written, completed, decisions, renamed } = row;
  const file = await stampOf(row.filePath);
  // The count depends on the file and on its baseline, which is the stored text without the changes under review. When
  // the user accepts or commits a change, the baseline is replaced.
  const baseline = row.baselineExisted
    ? await stampOf(chat.snapshots.pathOf(row.snapshotId, "baseline"))
    : "none";
  const state = file && baseline && JSON.stringify([file, baseline, written, completed, decisions, renamed]);
  const known = counts.get(row);
  if (state && known?.state === state) return known.count;
  const { entry } = await compare(chat, row);
  const count = entry && { completed: entry.completed, added: entry.added, removed: entry.removed };
  // If others have changed the file, `compare` has noted this in the snapshot. Then `state` describes the old snapshot,
  // so nothing is remembered.
  const isSettled = state && row.written === written && !chat.beingWritten.has(row);
  if (isSettled) counts.set(row, { state, count });
  return count;
}

const movedFile = (renamed: Rename, filePath: string): Rename => ({
  from: movedPath(filePath, backwards(renamed)),
  to: filePath,
});

interface Comparison {
  /** null when the file has nothing to review */
  entry: ReviewSnapshotEntry | null;
  hash: string | null;
}

async function compare(chat: ReviewedChat, row: Snapshot): Promise<Comparison> {
  await noteOthersWork(chat, row);
  const { filePath, snapshotId, baselineExisted, completed, decisions } = row;
  const [current, baseline] = await Promise.all([readContent(filePath), readBaseline(chat, row)]);
  const hash = hashOf(current);
  if (!completed && !(await isChanged(chat, row))) return { entry: null, hash };
  const shown = await readShown(chat, row, current);
  // The chat may have given the file its old name back.
  const renamed = row.renamed?.from === row.renamed?.to ? undefined : row.renamed;
  const entry: ReviewSnapshotEntry = {
    filePath,
    snapshotId,
    begunAt: row.createdAt,
    changedAt: row.changedAt ?? row.createdAt,
    baselineContent: baseline?.text ?? "",
    baselineExisted,
    currentContent: shown?.text ?? null,
    size: (shown ?? baseline)?.size,
    decisions: decisions ?? {},
    version: versionOf(baseline, shown),
    ...(await countOpenLines(chat, row, baseline, current)),
    completed,
    moved: renamed && (hash === hashOf(baseline) ? renamed : movedFile(renamed, filePath)),
  };
  return { entry, hash };
}

/** how many lines were changed from one text to another, by the hashes of both */
const counted = new Map<string, ChangedLines>();
const MOST_COUNTED = 2000;

/** Counts the changed lines that the user hasn't accepted yet. */
async function countOpenLines(
  chat: ReviewedChat,
  row: Snapshot,
  baseline: Content | null,
  current: Content | null,
): Promise<ChangedLines> {
  const before = isAcceptedInPart(row)
    ? reviewTextOf(Buffer.from((await readAccepted(chat, row)) ?? ""))
    : baseline;
  const texts = [before?.text ?? "", current?.text ?? ""] as const;
  const key = `${hashOf(before)} ${hashOf(current)}`;
  const count = counted.get(key) ?? (await chat.threads.run(fileChangeTasks.countChangedLines, ...texts));
  if (counted.size >= MOST_COUNTED) counted.clear();
  counted.set(key, count);
  return count;
}

/**
 * Reads the text that the review shows: the file with all the chat's changes, including those that the user has
 * rejected.
 */
export const readShown = async ({ snapshots }: ReviewedChat, row: Snapshot, current: Content | null) =>
  row.decisions ? readContent(snapshots.pathOf(row.snapshotId, "proposed")) : current;

const versionOf = (baseline: Content | null, shown: Content | null): string =>
  `${hashOf(baseline)} ${hashOf(shown)}`;

export const readVersion = async (chat: ReviewedChat, row: Snapshot, current: Content | null) =>
  versionOf(...(await Promise.all([readBaseline(chat, row), readShown(chat, row, current)])));
