import { ALL_FILES, showSaveFailedToast } from "../../../notices";
import type { ReviewSession } from "../ReviewSession";
import { errorText, logReview, snapshotHost } from "../snapshotHost";
import type { ReviewUndoItem } from "../undoStack";
import { type AcceptedMerge, computeAcceptedMerge, writeAcceptedFile } from "./acceptFile";

export async function acceptAll(session: ReviewSession): Promise<void> {
  const host = snapshotHost();
  if (!host) {
    logReview("warn", "acceptAll skipped — fileChangeSnapshots API not bridged");
    return showSaveFailedToast(ALL_FILES);
  }
  const paths = [...session.frozen.keys()];
  if (!paths.length) return;
  const items = host.writeReviewMergedBatch
    ? await writeAllAtOnce(session, paths, host.writeReviewMergedBatch)
    : await writeEach(session, paths);
  if (items.length) session.pushUndo({ kind: "bulk", action: "acceptAll", items });
  else showSaveFailedToast(ALL_FILES);
}

async function writeEach(session: ReviewSession, paths: readonly string[]): Promise<ReviewUndoItem[]> {
  const items: ReviewUndoItem[] = [];
  for (const path of paths) {
    const item = await writeAcceptedFile(session, path);
    if (item) items.push(item);
  }
  return items;
}

async function writeAllAtOnce(
  session: ReviewSession,
  paths: readonly string[],
  write: Window["hostAPI"]["fileChangeSnapshots"]["writeReviewMergedBatch"],
): Promise<ReviewUndoItem[]> {
  const { chatId } = session;
  const merges = new Map(paths.map((path) => [path, computeAcceptedMerge(session, path) as AcceptedMerge]));
  const files = [...merges].map(([filePath, { merged, mapping, previousMapping, version }]) => ({
    filePath,
    content: merged,
    decisions: mapping,
    knownDecisions: previousMapping,
    version,
  }));
  try {
    const answers = await write({ chatId, files, projectDir: session.resolveProjectDir() });
    const items = answers.flatMap(({ written, filePath = "", previousOnDiskContent }): ReviewUndoItem[] => {
      const merge = merges.get(filePath);
      return written && merge
        ? [{ filePath, previousOnDiskContent, previousMapping: merge.previousMapping }]
        : [];
    });
    if (!items.length) return items;
    for (const { written, filePath = "", reason } of answers)
      if (!written) showSaveFailedToast(filePath, reason);
    const written = items.map(({ filePath }) => filePath);
    const decided = written.map((path) => [path, (merges.get(path) as AcceptedMerge).mapping]);
    session.setDecisions({ ...session.saveFileStates, ...Object.fromEntries(decided) });
    session.markFilesCompleteLocally(written);
    session.setCollapsedAll(true);
    session.setSelectedPath(null);
    return items;
  } catch (error) {
    logReview("warn", `acceptAll batch failed chat=${chatId} err=${errorText(error)}`);
    return [];
  }
}
