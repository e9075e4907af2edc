/*
 * Decides whether accepting or undoing an edit can rely on the recorded diff or needs a new one.
 * If no later message edited the file, the action passes at once. Otherwise the edit's stored
 * blocks are applied to the current file, forwards for accept and in reverse for undo, and the
 * result carries either the new diff or the error.
 */
import { LogCategory, logger } from "../../logger";
import type { ChatDiffs, FileDiff, FileDiffId } from "../fileDiffs/types";
import {
  isLatestEditForFile,
  revalidateHistoricalEdit,
  revalidateHistoricalUndo,
} from "./HistoricalRemergeService";
import type { ValidationResult } from "./types";

const log = (message: string, ...values: unknown[]) =>
  logger.info(LogCategory.RENDERER, `[EditValidator] ${message}`, ...values);

export async function validateEditAction(
  { diffId, action }: { diffId: FileDiffId; action: "accept" | "undo" },
  diff: FileDiff,
  chatDiffs: ChatDiffs,
  projectPath: string,
): Promise<ValidationResult> {
  const { chatId, messageId, filepath } = diffId;
  log("Validating {} of {} in {}", action, filepath, messageId);
  if (isLatestEditForFile(filepath, chatId, messageId, chatDiffs)) {
    log("Edit is latest - no revalidation needed");
    return { status: "success", isHistorical: false };
  }
  log("Edit is historical - triggering revalidation");
  const revalidate = action === "undo" ? revalidateHistoricalUndo : revalidateHistoricalEdit;
  const remerged = await revalidate(diffId, diff, projectPath);
  if (remerged.success)
    return { status: "revalidation_succeeded", isHistorical: true, newDiff: remerged.newDiff };
  // Only a deleted file gets a status of its own. Other failures, such as `NO_MATCH`, share
  // `revalidation_failed`, and `error` keeps the exact type.
  const status = remerged.error.type === "FILE_DELETED" ? "file_deleted" : "revalidation_failed";
  return { status, isHistorical: true, error: remerged.error };
}
