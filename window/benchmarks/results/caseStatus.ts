/*
 * Derives the label, tone and tooltip of a case from its raw status and its parsed metrics. Rows
 * pass through toShownCase first, so the other functions can read the metrics without parsing them
 * again. The label and the tooltip share failureOf, which keeps their account of a failure the
 * same.
 */
import { type BenchmarkCase, type BenchmarkCaseMetrics, parseJsonRecord } from "../../../contract";
import type { TextKey, Translate } from "../../i18n";
import type { Tone } from "../../kit";
import { reasonText } from "./formats";

export interface ShownCase extends BenchmarkCase {
  _metrics: BenchmarkCaseMetrics;
}

export const toShownCase = (row: BenchmarkCase): ShownCase => ({
  ...row,
  _metrics: parseJsonRecord<BenchmarkCaseMetrics>(row.metrics_json) ?? {},
});

/**
 * Zero counts as missing and falls through to the next field. A result of 0 means that no attempt
 * is known.
 */
export const attemptOf = ({ _metrics: { outerAttempt, attempt, passedAttempt } }: ShownCase): number =>
  outerAttempt || attempt || passedAttempt || 0;

const TESTING = ["testing", "running", "awaiting_build"];
export const PROMPTING = ["waiting_for_llm", "send_prompt", "prompting"];

/**
 * An error takes precedence over the attempt limit: with maxAttempts 3 and the error "Test
 * Timeout", the result is "timeout error" and not "tests failed".
 */
function failureOf({ _metrics: { error, maxAttempts } }: ShownCase) {
  if (error) return /timeout/i.test(error) ? "timeout error" : "pre-test error";
  return maxAttempts ? "tests failed" : "failed";
}

export function deriveStatusLabel(one: ShownCase): string {
  const status = one.status.toLowerCase();
  // For a passed case, the attempt that passed wins over the general order: passedAttempt 1 with
  // outerAttempt 2 gives "passed (attempt 1)".
  const attempt = (status === "passed" && one._metrics.passedAttempt) || attemptOf(one);
  const counted = (label: string, without: string) => (attempt ? `${label} (attempt ${attempt})` : without);
  if (status === "passed") return counted(status, status);
  if (status === "failed") return failureOf(one);
  if (TESTING.includes(status)) return counted("building", status);
  if (PROMPTING.includes(status)) return counted("waiting for llm", status.replaceAll("_", " "));
  return status === "chat_completed" ? "chat completed" : one.status;
}

/**
 * Receives derived case labels and also the raw status of a run. The prefix tests let labels with
 * an attempt number match too.
 */
export function statusStyles(label: string): Tone {
  if (label === "queued" || label === "paused") return "warning";
  if (label.startsWith("passed") || label === "completed") return "success";
  if (label.startsWith("failed") || label === "tests failed" || label === "error") return "error";
  return [...TESTING, ...PROMPTING, "preparing", "waiting for llm"].includes(label) ? "info" : "neutral";
}

const FAILURE_TOOLTIPS = {
  "timeout error": "timeout",
  "pre-test error": "preTest",
  "tests failed": "testsFailed",
  failed: "failed",
} as const;

/**
 * Extracts the last part of the matching translation keys, so a tooltip name without a text fails
 * to compile.
 */
type NameIn<Key> = Key extends `settings:benchmarkResults.tooltips.${infer Name}` ? Name : never;
type TooltipName = NameIn<TextKey>;

export function deriveStatusTooltip(one: ShownCase, t: Translate): string {
  const status = one.status.toLowerCase();
  const { error } = one._metrics;
  const text = (name: TooltipName) =>
    t(`settings:benchmarkResults.tooltips.${name}`, { error: error && reasonText(error) });
  if (status === "failed") return text(FAILURE_TOOLTIPS[failureOf(one)]);
  if (TESTING.includes(status)) return text("testing");
  if (PROMPTING.includes(status)) return text("prompting");
  if (status === "passed" || status === "preparing" || status === "queued" || status === "chat_completed")
    return text(status);
  // An unrecognised status shows its error if there is one, otherwise the status as stored.
  return error ?? one.status;
}
