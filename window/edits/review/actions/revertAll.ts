/*
 * Asks the host to revert the chat's changes and brings the session in line with its answers, file
 * by file. Reverted files lose their decisions and their frozen entry, and those that can be
 * undone go into one bulk undo entry. The others keep their state and are reported in a notice.
 * The host's answers are returned as they came, or an empty list when the call failed.
 */
import type { RevertResult } from "../../../../contract";
import { pathBaseName } from "../../../files";
import { i18n } from "../../../i18n";
import { ALL_FILES, showSaveFailedToast, useNotificationQueueStore } from "../../../notices";
import type { ReviewSession } from "../ReviewSession";
import { errorText, logReview, snapshotHost } from "../snapshotHost";
import type { ReviewUndoItem } from "../undoStack";
import { revertedItem } from "./revertFile";

export interface RevertOptions {
  /** the user doesn't have the changes before them */
  isUnseen?: boolean;
  /** the chat goes on without the reply that made them */
  isReplaced?: boolean;
}

export async function revertAll(session: ReviewSession, options: RevertOptions): Promise<RevertResult[]> {
  const { chatId } = session;
  let answers: RevertResult[];
  try {
    answers = await snapshotHost().revertAll({ chatId, projectDir: session.resolveProjectDir(), ...options });
  } catch (error) {
    logReview("warn", `revertAll failed chat=${chatId} err=${errorText(error)}`);
    showSaveFailedToast(ALL_FILES);
    return [];
  }

  const items: ReviewUndoItem[] = [];
  const states = { ...session.saveFileStates };
  for (const answer of answers) {
    const { reverted, filePath } = answer;
    if (!reverted || !filePath) continue;
    // Has to come before dropFromFrozen, because revertedItem counts the changes from the frozen
    // entry. The session's decisions are also still complete here, since only the copy in states
    // shrinks during the loop.
    const item = revertedItem(session, filePath, answer);
    if (item) items.push(item);
    delete states[filePath];
    session.dropFromFrozen(filePath);
  }
  if (items.length) session.pushUndo({ kind: "bulk", action: "revertAll", items });
  if (Object.keys(states).length < Object.keys(session.saveFileStates).length) session.setDecisions(states);
  const mixed = answers.flatMap(({ isMixed, filePath = "" }) => (isMixed ? pathBaseName(filePath) : []));
  const failed = answers.filter(({ reverted, isMixed }) => !reverted && !isMixed);
  if (mixed.length)
    useNotificationQueueStore
      .getState()
      .showTransientError(i18n.t("chat:review.leftMixed", { names: mixed.join(", ") }));
  // If 3 of 3 files failed, one notice covers them; if 2 of 3 failed, each gets its own. The
  // second condition keeps an empty list of answers from counting as a total failure.
  if (failed.length === answers.length && failed.length) showSaveFailedToast(ALL_FILES);
  else for (const { filePath = "", reason } of failed) showSaveFailedToast(filePath, reason);
  return answers;
}
