/*
 * Reads a chat's saved task graph, derives its display flags from the task statuses and hands it
 * to the window and then the host. A graph already in the window is never replaced, and one
 * without tasks is ignored. The host step has its own error handling, so its failure leaves the
 * window's graph in place.
 */
import { LogCategory, logger } from "../../core";
import { attemptStep } from "../attempt";
import { hostAPI } from "../hostAPI";
import { needs } from "../needs";
import { chatPersistence } from "../persistence/chatPersistence";

const DONE = ["completed", "skipped", "failed"];
const WAITING = ["pending", "blocked"];

/** Brings back a chat's saved task graph, first in the window and then in the host. */
export const restoreTaskGraph = (projectPath: string | null, sessionId: string): Promise<void> =>
  attemptStep(async () => {
    if (!projectPath || needs.hasTaskGraph(sessionId)) return;
    const saved = await chatPersistence.loadDAGStateForPath(projectPath, sessionId);
    if (!saved?.tasks?.length) return;
    const isCancelled = Boolean(saved.cancelled);
    const isAllDone = saved.tasks.every(({ status }) => DONE.includes(status));
    const isAllWaiting = saved.tasks.every(({ status }) => WAITING.includes(status));
    // At most one of the last four flags is true. Statuses completed and pending together mean
    // interrupted, as does one found in neither list.
    needs.restoreTaskGraph(sessionId, saved, {
      isExecuting: false,
      isPlanPending: !isCancelled && isAllWaiting,
      isAllComplete: !isCancelled && isAllDone,
      isInterrupted: !isCancelled && !isAllDone && !isAllWaiting,
      isCancelled,
    });
    logger.info(LogCategory.CHAT_STORE, "Restored a task graph of {} tasks", saved.tasks.length);
    await attemptStep(
      () => hostAPI().dagRestoreState?.(sessionId, saved),
      `setActiveSession: failed to restore main-process DAG for session=${sessionId}`,
    );
  }, `setActiveSession: failed to restore DAG state for session=${sessionId}`);
