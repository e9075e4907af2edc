import type { RoutineRun } from "../../../contract";

/** For so long after "Run now" its run is waited for. */
export const JUST_KICKED_MS = 30_000;
const START_TOLERANCE_MS = 5000;

export const isRunning = ({ status }: RoutineRun): boolean => status === "running";

export const hasKickedRunStarted = (runs: readonly RoutineRun[], kickedAt: number): boolean =>
  runs.some((run) => isRunning(run) || run.started_at >= kickedAt - START_TOLERANCE_MS);
