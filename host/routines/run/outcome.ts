import {
  hostText,
  PermissionMode,
  ROUTINE_FAILURE_MESSAGES,
  type RunFailureReason,
  type RunStatus,
} from "../../../contract";

export interface Outcome {
  status: Exclude<RunStatus, "running">;
  note: string | null;
  /**
   * The model ended the run with a tool call. This shows that the model has answered, even if its reply isn't in the
   * chat yet.
   */
  isByModel?: true;
}

export const failed = (reason: RunFailureReason): Outcome => ({
  status: "failed",
  note: ROUTINE_FAILURE_MESSAGES[reason],
});

export const stopped = (reason: RunFailureReason): Outcome => ({ ...failed(reason), status: "stopped" });

const LONGEST_NAMED = 150;

function inOneLine(text: string): string {
  const line = text.replace(/\s+/g, " ").trim();
  return line.length > LONGEST_NAMED ? `${line.slice(0, LONGEST_NAMED)}…` : line;
}

export const hadToAsk = (question: string): Outcome => ({
  status: "failed",
  note: hostText("runHadToAsk", { question: inOneLine(question) }),
  isByModel: true,
});

export const lacked = (what: string, mode: PermissionMode): Outcome => ({
  status: "failed",
  note: hostText(mode === PermissionMode.ReadOnly ? "runMayOnlyRead" : "runLacked", {
    what: inOneLine(what),
  }),
  isByModel: true,
});

/** An error that ends a run: its message becomes the run's note, and its cause goes to the log. */
export class RunFailure extends Error {}
