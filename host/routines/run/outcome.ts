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

/** An error that ends a run: its message becomes the run's note, and its cause goes to the log. */
export class RunFailure extends Error {}
