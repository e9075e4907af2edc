/*
 * Turns the user's input into a problem for `reportError` and the result into either a place or a
 * readable reason. The chat is zipped first, then the previously stashed report is cleared, and a
 * new one is stashed only if sending fails.
 */
import { getErrorMessage, LogCategory, logger } from "../../core";
import { useErrorReportStore } from "../../transcript";
import { describeReportError } from "./describeReportError";
import { type Problem, reportError } from "./reportError";

interface BugReport {
  description: string;
  /** null if no chat is attached */
  chatId: string | null;
  projectPath: string;
  screenshot: string | null;
}

/** Sends the user's report. If that fails, the report is kept for another attempt. */
export async function submitBugReport(report: BugReport): Promise<{ savedIn?: string; failure?: string }> {
  const { description, chatId, projectPath, screenshot } = report;
  const { clearFailedReport, stashFailedReport } = useErrorReportStore.getState();
  const archive = chatId ? await zipChat(projectPath, chatId) : {};
  // Has to come before the stashing below, or it would delete what was just kept.
  clearFailedReport();
  const result = await reportError({
    message: description.trim() || "User-submitted report (no description provided)",
    ...archive,
    ...(screenshot && { screenshot }),
  });
  if (result.success) return { savedIn: result.savedIn };
  const reason = describeReportError(result);
  logger.warn(
    LogCategory.ERROR_REPORTING,
    "Bug report submission failed: code={} reason={}",
    result.errorCode ?? "none",
    reason,
  );
  // Keeps the description as typed, neither trimmed nor replaced by the default message.
  stashFailedReport(description, chatId);
  return { failure: reason };
}

/** Returns an empty object on failure, so that the report is sent without the chat. */
async function zipChat(
  projectPath: string,
  chatId: string,
): Promise<Pick<Problem, "chatArchive" | "chatSource">> {
  try {
    const { success, data, mediaExcluded, error } = await window.hostAPI.zipChatFolderAsZip(
      projectPath,
      chatId,
    );
    // Success without data counts as a failure too. Throwing leads both cases to the warning and
    // the empty result below.
    if (!success || !data) throw new Error(error);
    // The chat's origin is added only if the host didn't leave media out of the archive.
    return { chatArchive: data, ...(!mediaExcluded && { chatSource: { projectPath, chatId } }) };
  } catch (error) {
    logger.warn(
      LogCategory.ERROR_REPORTING,
      "Failed to attach chat archive to bug report, sending without it: {}",
      getErrorMessage(error),
    );
    return {};
  }
}
