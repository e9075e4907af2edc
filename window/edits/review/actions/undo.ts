import { showSaveFailedToast } from "../../../notices";
import type { ReviewSession } from "../ReviewSession";
import { errorText, logReview, snapshotHost } from "../snapshotHost";
import { itemsOf, itemsOfFile, type ReviewUndoItem } from "../undoStack";

type Operation = "undoFile" | "undoLastAction";

/** Puts back what an action replaced, all files at once, and answers those for which that worked. */
async function restore(
  session: ReviewSession,
  operation: Operation,
  items: readonly ReviewUndoItem[],
): Promise<ReadonlySet<string>> {
  const { chatId } = session;
  const fail = (path: string, reason: string) => {
    logReview("warn", `${operation} failed chat=${chatId} path=${path} err=${reason}`);
    showSaveFailedToast(path, reason);
  };
  const restored = new Set<string>();
  try {
    const answers = await snapshotHost().undoReview({
      chatId,
      projectDir: session.resolveProjectDir(),
      items: items.map(({ filePath, previousOnDiskContent, previousMapping, deletedSnapshot }) => ({
        filePath,
        previousOnDiskContent,
        previousMapping,
        knownDecisions: session.decisionsOf(filePath),
        snapshotId: deletedSnapshot?.snapshotId,
      })),
    });
    for (const answer of answers)
      if (answer.restored) restored.add(answer.filePath);
      else fail(answer.filePath, answer.reason ?? "the file wasn't written");
  } catch (error) {
    for (const { filePath } of items) fail(filePath, errorText(error));
  }
  const mappings = items
    .filter(({ filePath }) => restored.has(filePath))
    .map(({ filePath, previousMapping }) => ({ filePath, previousMapping }));
  if (!mappings.length) return restored;
  session.setDecisions({
    ...session.saveFileStates,
    ...Object.fromEntries(mappings.map(({ filePath, previousMapping }) => [filePath, previousMapping])),
  });
  for (const applied of mappings) session.notifyUndoApplied(applied);
  session.markFilesOpenLocally([...restored]);
  for (const path of restored) session.setCollapsed(path, false);
  return restored;
}

export async function undoFile(session: ReviewSession, filePath: string): Promise<void> {
  const items = itemsOfFile(session.undoStack, filePath);
  // Decisions from another window or from before a reload aren't on the stack, but the host can undo them.
  const isDecided = session.completeByPath.has(filePath) || filePath in session.saveFileStates;
  const oldest = items[0] ?? (isDecided && { filePath, previousMapping: {} });
  if (!oldest) return;
  // A later revert may have removed the file's snapshot; the host needs it back before it can write the file.
  const deletedSnapshot = items.findLast((item) => item.deletedSnapshot)?.deletedSnapshot;
  const restored = await restore(session, "undoFile", [{ ...oldest, deletedSnapshot }]);
  if (restored.size) session.dropFileFromStack(filePath);
}

/** Files that couldn't be restored stay on the stack, which has the only copy of their text. */
export async function undoLastAction(session: ReviewSession): Promise<void> {
  const entry = session.undoStack.at(-1);
  if (!entry) return;
  session.setUndoStack(session.undoStack.slice(0, -1));
  const restored = await restore(session, "undoLastAction", itemsOf(entry));
  const failed = itemsOf(entry).filter(({ filePath }) => !restored.has(filePath));
  if (failed.length) session.pushUndo(entry.kind === "bulk" ? { ...entry, items: failed } : entry);
}
