import { abortSessionWorkflow } from "../../composer";
import { getErrorMessage, LogCategory, logger } from "../../core";

/** Runs the routines that the host sends to this page. That's usually a hidden page, but can be a normal window. */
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
    // Also stops a run whose turn hasn't started, and so has no chat to stop.
    stops.get(runId)?.abort();
    if (!sessionId) return;
    logger.info(LogCategory.ROUTINES, "Stopping run {} (session {})", runId, sessionId);
    abortSessionWorkflow(sessionId).catch((error) =>
      logger.warn(LogCategory.ROUTINES, "abortSessionWorkflow failed: {}", getErrorMessage(error)),
    );
  });
}
