import type { AcceptedMap } from "../../diffParts/diffParts";
import type { ReviewSession } from "../ReviewSession";
import { errorText, logReview, snapshotHost } from "../snapshotHost";

/** Answers whether the file was written. */
export async function writeMerged(
  session: ReviewSession,
  filePath: string,
  content: string,
  mapping: AcceptedMap,
): Promise<boolean> {
  const { chatId } = session;
  const host = snapshotHost();
  if (!filePath) return false;
  if (!host?.writeReviewMerged) {
    logReview("warn", "writeMerged skipped — fileChangeSnapshots API not bridged");
    return false;
  }
  const previousMapping = session.decisionsOf(filePath);
  try {
    const { written, previousOnDiskContent } = await host.writeReviewMerged({
      chatId,
      filePath,
      content,
      decisions: mapping,
      knownDecisions: previousMapping,
      version: session.frozen.get(filePath)?.version,
      projectDir: session.resolveProjectDir(),
    });
    if (!written) return false;
    session.pushUndo({ kind: "single", filePath, previousOnDiskContent, previousMapping });
    session.setDecisions({ ...session.saveFileStates, [filePath]: mapping });
    return true;
  } catch (error) {
    logReview("warn", `writeMerged failed chat=${chatId} path=${filePath} err=${errorText(error)}`);
    return false;
  }
}
