import type { ReviewSnapshotEntry, ReviewStats } from "../../contract";
import { inPortions } from "../async/inPortions";
import { forgetReviewed, isAcceptedInPart, readAccepted, readBaseline, readBaselineHash } from "./accepted";
import { noteOthersWork } from "./noteWork";
import { type Content, readContent, readHash, reviewTextOf } from "./readContent";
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

/** Counts changed files and lines. This runs after every edit, so it reads only files that have changed since. */
export async function sumChanges(chat: ReviewedChat): Promise<ReviewStats> {
  const rows = unrevertedRows(chat);
  const sum = { rows: rows.length, visible: 0, pendingVisible: 0, totalAdded: 0, totalRemoved: 0 };
  await inPortions(rows, async (row) => {
    await noteOthersWork(chat, row);
    if (!row.completed && !(await isChanged(chat, row))) return;
    sum.visible++;
    if (row.completed) return;
    const { added, removed } = await countOpenLines(chat, row);
    sum.pendingVisible++;
    sum.totalAdded += added;
    sum.totalRemoved += removed;
  });
  return sum;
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
    ...(await countOpenLines(chat, row)),
    completed,
    moved: renamed && (hash === hashOf(baseline) ? renamed : movedFile(renamed, filePath)),
  };
  return { entry, hash };
}

/** how many lines were changed, by the hashes of the compared texts */
const counted = new Map<string, ChangedLines>();
const MOST_COUNTED = 2000;

/** Counts the changed lines that the user hasn't accepted yet. The texts are only read if they have changed. */
async function countOpenLines(chat: ReviewedChat, row: Snapshot): Promise<ChangedLines> {
  const { snapshots, threads } = chat;
  const isInPart = isAcceptedInPart(row);
  const decided = isInPart && [row.decisions, await readHash(snapshots.pathOf(row.snapshotId, "proposed"))];
  const hash = await readHash(row.filePath);
  const key = JSON.stringify([hash, await readBaselineHash(chat, row), decided]);
  const known = counted.get(key);
  if (known) return known;
  const current = await readContent(row.filePath);
  const before = isInPart
    ? reviewTextOf(Buffer.from((await readAccepted(chat, row)) ?? ""))
    : await readBaseline(chat, row);
  const texts = [before?.text ?? "", current?.text ?? ""] as const;
  const count = await threads.run(fileChangeTasks.countChangedLines, ...texts);
  if (counted.size >= MOST_COUNTED) counted.clear();
  // Somebody may have changed the file meanwhile.
  if (hashOf(current) === hash) counted.set(key, count);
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
