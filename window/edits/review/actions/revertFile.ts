/*
 * Reverts a single file in one of two ways. If it is under review and has decisions, the undecided
 * rest is rejected and the merged text written, which keeps the accepted changes. Otherwise the
 * host reverts the whole file, and the session then forgets its decisions and its frozen entry.
 * revertedItem builds the undo item for such a whole revert.
 */
import type { RevertResult } from "../../../../contract";
import { showSaveFailedToast } from "../../../notices";
import type { ReviewSession } from "../ReviewSession";
import { countChangeBlocks, parseReviewFileDiff } from "../reviewDecisions";
import { errorText, logReview, snapshotHost } from "../snapshotHost";
import type { ReviewUndoItem } from "../undoStack";
import { decideRest } from "./acceptFile";

/** Takes back the changes that the user hasn't accepted; the whole file when none is decided. */
export async function revertFile(session: ReviewSession, filePath: string): Promise<RevertResult | null> {
  const { chatId } = session;
  if (Object.keys(session.decisionsOf(filePath)).length && session.frozen.has(filePath)) {
    await rejectRest(session, filePath);
    // Null comes back here whether or not the write worked, so callers can't take it as a sign of
    // failure.
    return null;
  }
  try {
    const answer = await snapshotHost().revertFile({
      chatId,
      filePath,
      projectDir: session.resolveProjectDir(),
    });
    if (!answer.reverted) return answer;
    // The item is built first, as it reads the decisions and the frozen entry that the next calls
    // remove.
    const item = revertedItem(session, filePath, answer);
    if (item) session.pushUndo({ kind: "single", ...item });
    session.forgetDecisions(filePath);
    session.dropFromFrozen(filePath);
    return answer;
  } catch (error) {
    logReview("warn", `revertFile failed chat=${chatId} path=${filePath} err=${errorText(error)}`);
    showSaveFailedToast(filePath, error);
    return null;
  }
}

async function rejectRest(session: ReviewSession, path: string): Promise<void> {
  const rest = decideRest(session, path, false);
  if (!rest) return;
  // A failed write leaves the file open and expanded, so the user can still decide.
  if (!(await session.writeMerged(path, rest.merged, rest.mapping))) return;
  session.setFileComplete(path, true);
  session.setCollapsed(path, true);
}

/** What undoes the revert; nothing when the host kept nothing for that. */
export function revertedItem(
  session: ReviewSession,
  filePath: string,
  { deletedRow, previousOnDiskContent }: RevertResult,
): ReviewUndoItem | undefined {
  if (!deletedRow) return undefined;
  const entry = session.frozen.get(filePath);
  return {
    filePath,
    previousOnDiskContent,
    previousMapping: session.decisionsOf(filePath),
    deletedSnapshot: deletedRow,
    hunkCount: entry
      ? countChangeBlocks(parseReviewFileDiff(entry.baselineContent, entry.currentContent ?? "", filePath))
      : 0,
  };
}
