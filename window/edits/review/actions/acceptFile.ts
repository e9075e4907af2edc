/*
 * Completes the decisions for a file and writes the resulting text. decideRest works out the
 * mapping and merged text without changing the session, and it serves rejecting as well as
 * accepting. writeAcceptedFile sends that result to the host, and only after a successful write
 * does it record the decisions and mark the file complete and collapsed. It hands the undo item to
 * its caller, and acceptFile puts it on the stack.
 */
import { showSaveFailedToast } from "../../../notices";
import type { AcceptedMap } from "../../diffParts/diffParts";
import type { ReviewSession } from "../ReviewSession";
import {
  countChangeBlocks,
  mergeHunkDecisions,
  parseReviewFileDiff,
  undecidedHunkIndices,
} from "../reviewDecisions";
import { errorText, logReview, snapshotHost } from "../snapshotHost";
import type { ReviewUndoItem } from "../undoStack";

export interface AcceptedMerge {
  mapping: AcceptedMap;
  merged: string;
  previousMapping: AcceptedMap;
  version?: string;
}

/** Decides what isn't decided yet; nothing for a file that isn't under review. */
export function decideRest(session: ReviewSession, path: string, accepted: boolean): AcceptedMerge | null {
  const entry = session.frozen.get(path);
  if (!entry) return null;
  const [baseline, current] = [entry.baselineContent, entry.currentContent ?? ""];
  const previousMapping = session.decisionsOf(path);
  // A copy, because previousMapping must stay as it was: it goes to the host as knownDecisions and
  // into the undo item.
  const mapping = { ...previousMapping };
  const count = countChangeBlocks(parseReviewFileDiff(baseline, current, path));
  // Earlier decisions win. With previousMapping {0: false}, undecided indices 1 and 2 and accepted
  // true, the mapping becomes {0: false, 1: true, 2: true}, so the merged text still leaves out
  // change 0.
  for (const index of undecidedHunkIndices(count, previousMapping)) mapping[index] = accepted;
  return {
    mapping,
    merged: mergeHunkDecisions(baseline, current, mapping, path),
    previousMapping,
    version: entry.version,
  };
}

export const computeAcceptedMerge = (session: ReviewSession, path: string): AcceptedMerge | null =>
  decideRest(session, path, true);

/** Writes the file with the rest of its changes accepted; nothing, and a notice, when that wasn't possible. */
export async function writeAcceptedFile(
  session: ReviewSession,
  filePath: string,
): Promise<ReviewUndoItem | null> {
  const { chatId } = session;
  const accepted = computeAcceptedMerge(session, filePath);
  if (!accepted) {
    showSaveFailedToast(filePath);
    return null;
  }
  try {
    const { written, previousOnDiskContent } = await snapshotHost().writeReviewMerged({
      chatId,
      filePath,
      content: accepted.merged,
      decisions: accepted.mapping,
      knownDecisions: accepted.previousMapping,
      version: accepted.version,
      projectDir: session.resolveProjectDir(),
    });
    // Thrown so that a refused write takes the same way out as a failed call: log, notice and
    // null, with the session's decisions untouched.
    if (!written) throw new Error("the file wasn't written");
    session.setDecisions({ ...session.saveFileStates, [filePath]: accepted.mapping });
    session.setFileComplete(filePath, true);
    session.setCollapsed(filePath, true);
    return { filePath, previousOnDiskContent, previousMapping: accepted.previousMapping };
  } catch (error) {
    logReview("warn", `writeAcceptedFile failed chat=${chatId} path=${filePath} err=${errorText(error)}`);
    showSaveFailedToast(filePath, error);
    return null;
  }
}

export async function acceptFile(session: ReviewSession, path: string): Promise<void> {
  const item = await writeAcceptedFile(session, path);
  if (item) session.pushUndo({ kind: "single", ...item });
}
