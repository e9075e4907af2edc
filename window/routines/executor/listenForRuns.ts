import { abortSessionWorkflow } from "../../composer";
import { getErrorMessage, LogCategory, logger } from "../../core";

/** The host decides which page a run goes to: usually one that nobody sees, but a window can stand in. */
export function listenForRuns(): void {
  const stops = new Map<string, AbortController>();
  window.routinesAPI.onRoutineDue(async (due) => {
    const stop = new AbortController();
    stops.set(due.runId, stop);
    try {
      await (await import("./runDueRoutine")).runDueRoutine(due, stop.signal);
    } catch (error) {
      logger.error(
        LogCategory.ROUTINES,
        "Run {} couldn't be reported: {}",
        due.runId,
        getErrorMessage(error),
      );
    } finally {
      stops.delete(due.runId);
    }
  });
  window.routinesAPI.onRoutineStop(({ runId, sessionId }) => {
    // A run whose turn hasn't begun has nothing to abort yet, and must not begin it.
    stops.get(runId)?.abort();
    if (!sessionId) return;
    logger.info(LogCategory.ROUTINES, "Stopping run {} (session {})", runId, sessionId);
    abortSessionWorkflow(sessionId).catch((error) =>
      logger.warn(LogCategory.ROUTINES, "abortSessionWorkflow failed: {}", getErrorMessage(error)),
    );
  });
}
