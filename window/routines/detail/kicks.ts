import type { RoutineRun } from "../../../contract";

/** How long to wait for the run after "Run now" was pressed. */
export const JUST_KICKED_MS = 30_000;
const START_TOLERANCE_MS = 5000;

export const isRunning = ({ status }: RoutineRun): boolean => status === "running";

export const hasKickedRunStarted = (runs: readonly RoutineRun[], kickedAt: number): boolean =>
  runs.some((run) => isRunning(run) || run.started_at >= kickedAt - START_TOLERANCE_MS);
