/*
 * Accepts what is still undecided in the files under review, as one batch. acceptAll takes the
 * paths from session.frozen; writeAll computes a merge for each, sends them to the host in a
 * single call and updates the session only for files that the host reports as written. The undo
 * items it returns become one bulk entry, so a single undo covers the batch.
 */
import { ALL_FILES, showSaveFailedToast } from "../../../notices";
import type { ReviewSession } from "../ReviewSession";
import { errorText, logReview, snapshotHost } from "../snapshotHost";
import type { ReviewUndoItem } from "../undoStack";
import { type AcceptedMerge, computeAcceptedMerge } from "./acceptFile";

export async function acceptAll(session: ReviewSession): Promise<void> {
  const paths = [...session.frozen.keys()];
  if (!paths.length) return;
  const items = await writeAll(session, paths);
  // An empty list stands for a failed call as well as for a batch in which nothing was written, so
  // one notice covers both.
  if (items.length) session.pushUndo({ kind: "bulk", action: "acceptAll", items });
  else showSaveFailedToast(ALL_FILES);
}

async function writeAll(session: ReviewSession, paths: readonly string[]): Promise<ReviewUndoItem[]> {
  const { chatId } = session;
  // The cast holds because the paths are keys of session.frozen and nothing is awaited in between,
  // so no merge is null.
  const merges = new Map(paths.map((path) => [path, computeAcceptedMerge(session, path) as AcceptedMerge]));
  const files = [...merges].map(([filePath, { merged, mapping, previousMapping, version }]) => ({
    filePath,
    content: merged,
    decisions: mapping,
    knownDecisions: previousMapping,
    version,
  }));
  try {
    const answers = await snapshotHost().writeReviewMergedBatch({
      chatId,
      files,
      projectDir: session.resolveProjectDir(),
    });
    const items = answers.flatMap(({ written, filePath = "", previousOnDiskContent }): ReviewUndoItem[] => {
      const merge = merges.get(filePath);
      return written && merge
        ? [{ filePath, previousOnDiskContent, previousMapping: merge.previousMapping }]
        : [];
    });
    // Leaves before the notices per file, since acceptAll then shows one for all of them.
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
