/*
 * Collects logs and system details, joins them with the caller's problem into one report, and
 * sends it through the host. Details that can't be read are replaced by a text instead of stopping
 * the report. Attachment sizes are checked last, just before sending, because the logs are only
 * known and encoded by then.
 */
import type { ErrorReport } from "../../../contract";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { base64DecodedSize, toBase64 } from "./base64";

/**
 * Applies to each attachment separately and to its decoded bytes, not to the longer base64 text.
 */
const MAX_REPORT_ATTACHMENT_BYTES = 4 * 1024 * 1024;
const LOG_LINES = 1000;

export type ReportResult =
  | { success: true; issueNumber?: number; issueUrl?: string; savedIn?: string }
  | { success: false; error: string; errorCode?: string };

export interface Problem extends Pick<ErrorReport, "chatArchive" | "chatSource" | "screenshot"> {
  message: string;
  stack?: string;
  componentStack?: string | null;
  /** what the user was doing */
  userDescription?: string;
}

/** Passes a report to the host. Failures are returned, not thrown. */
export async function reportError(problem: Problem): Promise<ReportResult> {
  const { chatArchive, chatSource, screenshot } = problem;
  try {
    // Each call handles its own rejection, so one failure doesn't make `Promise.all` drop the
    // other results.
    const [logs, appVersion, os] = await Promise.all([
      getRecentLogs(),
      window.hostAPI.getAppVersion().catch(() => "unknown"),
      window.hostAPI.getPlatform().catch(() => "unknown"),
    ]);
    // Empty or missing attachments are left out as keys, not sent as empty values.
    const report: ErrorReport = {
      description: describe(problem),
      userInfo: { appVersion, os },
      ...(logs && { logs: toBase64(logs) }),
      ...(chatArchive && { chatArchive }),
      ...(screenshot && { screenshot }),
      ...(chatSource && { chatSource }),
    };
    const tooLarge = findTooLarge(report);
    if (tooLarge) return { success: false, error: tooLarge };
    const { success, error, errorCode, ...filed } = await window.hostAPI.sendErrorReport(report);
    // An empty `error` is falsy, so `describeReportError` then goes on to its generic text.
    return success ? { success, ...filed } : { success: false, error: error ?? "", errorCode };
  } catch (error) {
    logger.error(LogCategory.ERROR_REPORTING, "Failed to report error: {}", getErrorMessage(error));
    return { success: false, error: String(error) };
  }
}

/**
 * A failure becomes the log text itself, so the report still tells why the logs are missing.
 */
const getRecentLogs = (): Promise<string> =>
  window.hostAPI.getRecentLogs(LOG_LINES).catch((error) => `Failed to collect logs: ${error}`);

const block = (heading: string, text: string | null | undefined) =>
  text ? `\n\n## ${heading}\n\`\`\`\n${text}\n\`\`\`` : "";

/**
 * Each optional part brings its own leading blank line or is empty, which is why the parts are
 * joined without a separator. A description of spaces alone adds nothing.
 */
function describe({ message, userDescription = "", stack, componentStack }: Problem): string {
  const told = userDescription.trim();
  return [
    message,
    told && `\n\n${told}`,
    block("Stack trace", stack),
    block("Component stack", componentStack),
  ].join("");
}

/** The report service rejects the whole report if an attachment is too large. */
function findTooLarge({ logs, chatArchive, screenshot }: ErrorReport): string | undefined {
  const attachments = [
    { name: "Logs are", content: logs, advice: " Please reduce the amount of logs or omit them." },
    {
      name: "Chat archive is",
      content: chatArchive,
      advice: " Try selecting a smaller chat or omit the attachment.",
    },
    { name: "Screenshot is", content: screenshot, advice: "" },
  ];
  // A missing attachment counts as "", which has size 0 and passes. The first one over the limit
  // ends the search.
  for (const { name, content = "", advice } of attachments) {
    const size = base64DecodedSize(content);
    if (size > MAX_REPORT_ATTACHMENT_BYTES)
      return `${name} too large (${Math.round(size / 1_048_576)}MB). Maximum size is 4MB.${advice}`;
  }
  return undefined;
}
