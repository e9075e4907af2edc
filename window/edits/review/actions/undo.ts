import { showSaveFailedToast } from "../../../notices";
import type { ReviewSession } from "../ReviewSession";
import { errorText, logReview, snapshotHost } from "../snapshotHost";
import { itemsOf, itemsOfFile, type ReviewUndoItem } from "../undoStack";

type Operation = "undoFile" | "undoLastAction";

/** Puts the text back that an action replaced, and the snapshot that went with a revert. */
async function restore(session: ReviewSession, operation: Operation, item: ReviewUndoItem): Promise<boolean> {
  const { chatId } = session;
  const { filePath, previousOnDiskContent, deletedSnapshot } = item;
  const host = snapshotHost();
  const file = { chatId, filePath, projectDir: session.resolveProjectDir() };
  try {
    if (deletedSnapshot) {
      if (!host?.restoreSnapshot)
        throw new Error("the undo of a revert was skipped: restoreSnapshot not bridged");
      await host.restoreSnapshot({ ...file, ...deletedSnapshot, previousOnDiskContent });
    } else {
      const answer = await host?.writeReviewMerged?.({ ...file, content: previousOnDiskContent ?? "" });
      if (!answer?.written) throw new Error("the file wasn't written");
    }
    return true;
  } catch (error) {
    logReview("warn", `${operation} failed chat=${chatId} path=${filePath} err=${errorText(error)}`);
    showSaveFailedToast(filePath);
    return false;
  }
}

const isBridged = (operation: Operation): boolean => {
  if (snapshotHost()) return true;
  logReview("warn", `${operation} skipped — fileChangeSnapshots API not bridged`);
  return false;
};

export async function undoFile(session: ReviewSession, filePath: string): Promise<void> {
  const items = itemsOfFile(session.undoStack, filePath);
  const oldest = items[0];
  if (!oldest || !isBridged("undoFile")) return;
  const { previousMapping } = oldest;
  // A later revert may have taken the snapshot away; it must be back before the file can be written.
  const deletedSnapshot = items.findLast((item) => item.deletedSnapshot)?.deletedSnapshot;
  if (!(await restore(session, "undoFile", { ...oldest, deletedSnapshot }))) return;
  session.setDecisions({ ...session.saveFileStates, [filePath]: previousMapping });
  session.notifyUndoApplied({ filePath, previousMapping });
  session.removeFromCompleteByPath(filePath);
  session.dropFileFromStack(filePath);
}

/** What can't be restored stays on the stack: it holds the only copy of the earlier text. */
export async function undoLastAction(session: ReviewSession): Promise<void> {
  const entry = session.undoStack.at(-1);
  if (!entry || !isBridged("undoLastAction")) return;
  session.setUndoStack(session.undoStack.slice(0, -1));

  const restored: ReviewUndoItem[] = [];
  const failed: ReviewUndoItem[] = [];
  for (const item of itemsOf(entry)) {
    const isRestored = await restore(session, "undoLastAction", item);
    (isRestored ? restored : failed).push(item);
    if (isRestored) session.removeFromCompleteByPath(item.filePath);
  }
  if (failed.length) session.pushUndo(entry.kind === "bulk" ? { ...entry, items: failed } : entry);
  if (!restored.length) return;
  const mappings = restored.map(({ filePath, previousMapping }) => [filePath, previousMapping]);
  session.setDecisions({ ...session.saveFileStates, ...Object.fromEntries(mappings) });
  for (const { filePath, previousMapping } of restored)
    session.notifyUndoApplied({ filePath, previousMapping });
}
