/*
 * Writes a given merged text with its decisions to the host, then records the undo entry and the
 * new decisions in the session. Marking the file complete or collapsing it is left to the caller.
 */
import { showSaveFailedToast } from "../../../notices";
import type { AcceptedMap } from "../../diffParts/diffParts";
import type { ReviewSession } from "../ReviewSession";
import { errorText, logReview, snapshotHost } from "../snapshotHost";

/** Answers whether the file was written; the user is told why it wasn't. */
export async function writeMerged(
  session: ReviewSession,
  filePath: string,
  content: string,
  mapping: AcceptedMap,
): Promise<boolean> {
  const { chatId } = session;
  // Read before the write, since setDecisions replaces it afterwards; both the host and the undo
  // entry need the earlier state.
  const previousMapping = session.decisionsOf(filePath);
  try {
    const { written, previousOnDiskContent } = await snapshotHost().writeReviewMerged({
      chatId,
      filePath,
      content,
      decisions: mapping,
      knownDecisions: previousMapping,
      version: session.frozen.get(filePath)?.version,
      projectDir: session.resolveProjectDir(),
    });
    // Goes to the catch below, so a refused write also ends in a notice and false, with nothing
    // pushed for undo.
    if (!written) throw new Error("the file wasn't written");
    session.pushUndo({ kind: "single", filePath, previousOnDiskContent, previousMapping });
    session.setDecisions({ ...session.saveFileStates, [filePath]: mapping });
    return true;
  } catch (error) {
    logReview("warn", `writeMerged failed chat=${chatId} path=${filePath} err=${errorText(error)}`);
    showSaveFailedToast(filePath, error);
    return false;
  }
}
