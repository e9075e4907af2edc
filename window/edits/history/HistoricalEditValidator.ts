import { LogCategory, logger } from "../../logger";
import type { ChatDiffs, FileDiff, FileDiffId } from "../fileDiffs/types";
import {
  isLatestEditForFile,
  revalidateHistoricalEdit,
  revalidateHistoricalUndo,
} from "./HistoricalRemergeService";
import type { HistoricalMergeError, ValidationResult } from "./types";

const log = (message: string, ...values: unknown[]) =>
  logger.info(LogCategory.RENDERER, `[EditValidator] ${message}`, ...values);

/** Tells whether an edit can still be accepted or taken back. */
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
  const status = remerged.error.type === "FILE_DELETED" ? "file_deleted" : "revalidation_failed";
  return { status, isHistorical: true, error: remerged.error };
}

interface UserErrorMessage {
  title: string;
  message: string;
  suggestion: string;
}

export function generateUserErrorMessage(
  error: HistoricalMergeError | null | undefined,
  filepath: string,
): UserErrorMessage {
  switch (error?.type) {
    case undefined:
      return {
        title: "Unknown Error",
        message: "An unexpected error occurred.",
        suggestion: "Please try again.",
      };
    case "FILE_DELETED":
      return {
        title: "File Not Found",
        message: `The file "${filepath}" no longer exists.`,
        suggestion:
          "The file may have been deleted or renamed. Check if the file was moved to a different location.",
      };
    case "NO_MATCH":
      return {
        title: "Edit Cannot Be Applied",
        message: "The file has changed since this edit was proposed.",
        suggestion:
          "The original code no longer exists in the file. You may need to manually apply this change or ask the AI to regenerate the edit.",
      };
    case "MULTIPLE_MATCHES":
      return {
        title: "Ambiguous Edit",
        message: "The code to replace exists in multiple locations.",
        suggestion:
          "The edit target is ambiguous. Consider manually applying the change to the correct location.",
      };
    case "PARTIAL_FAILURE":
      return {
        title: "Partial Failure",
        message: `${error.failedPairs.length} edit(s) could not be applied because the code has changed.`,
        suggestion: "Some edits failed. You can skip the failed edits to apply only the successful ones.",
      };
    default:
      return {
        title: "Edit Failed",
        message: (error as HistoricalMergeError).message,
        suggestion: "Please try again or manually apply the changes.",
      };
  }
}

interface ValidationLook {
  showLoadingSpinner: boolean;
  showErrorMessage: boolean;
  showSuccessIndicator: boolean;
  isInteractive: boolean;
}

/** How a view shows the state of a validation. */
const getUIState = (state: string): ValidationLook => ({
  showLoadingSpinner: state === "checking" || state === "revalidating",
  showErrorMessage: state === "failed",
  showSuccessIndicator: state === "success",
  isInteractive: !["checking", "revalidating", "failed"].includes(state),
});

export const HistoricalEditValidator = { validateEditAction, generateUserErrorMessage, getUIState };
