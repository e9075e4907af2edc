import { ROUTINE_FAILURE_MESSAGES, type RunFailureReason, type RunStatus } from "../../../contract";

export interface Outcome {
  status: Exclude<RunStatus, "running">;
  note: string | null;
}

export const failed = (reason: RunFailureReason): Outcome => ({
  status: "failed",
  note: ROUTINE_FAILURE_MESSAGES[reason],
});

export const stopped = (reason: RunFailureReason): Outcome => ({ ...failed(reason), status: "stopped" });

/** Ends a run with its message as the note. Its cause goes to the log. */
export class RunFailure extends Error {}
