import { isTerminalDagStatus, type SavedDagState } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import { dagActions, sessionOf, useDAGStore } from "./dagStore";
import type { DagSession } from "./session";

const SAVE_AFTER_MS = 2000;
const timers = new Map<string, ReturnType<typeof setTimeout>>();

const warn = (what: string) => (error: unknown) =>
  logger.warn(LogCategory.CHAT, `${what}: {}`, String(error));

function buildSavedDagState(sessionId: string, session: DagSession): SavedDagState {
  const tasks = [...session.tasks.values()];
  const children = tasks.flatMap((task) =>
    [task.discoveryTabId ?? [], task.currentImplementationTabId ?? []].flat(),
  );
  return {
    version: 1,
    tasks,
    childToParent: Object.fromEntries(children.map((id) => [id, sessionId])),
    mainTaskSummary: session.mainTaskSummary,
    worktreePath: session.worktreePath,
    cancelled: session.isCancelled,
  };
}

export function saveDagStateNow(sessionId: string): void {
  clearTimeout(timers.get(sessionId));
  timers.delete(sessionId);
  const session = sessionOf(sessionId);
  if (!session?.projectPath) return;
  chatPersistence
    .saveDAGStateForPath(session.projectPath, sessionId, buildSavedDagState(sessionId, session))
    .catch(warn("A task graph could not be saved"));
}

/** Saves every plan that changes: a new plan and finished work at once, all else a moment later. */
export function saveChangedPlans(): void {
  useDAGStore.subscribe(({ sessions }, earlier) => {
    for (const [id, session] of sessions) {
      const before = earlier.sessions.get(id);
      if (session.planNumber !== before?.planNumber) {
        if (!session.isRestored) saveDagStateNow(id);
      } else if (
        session.isCancelled !== before.isCancelled ||
        session.counts.completed !== before.counts.completed ||
        session.tasks.size !== before.tasks.size
      )
        saveDagStateNow(id);
      // Later changes don't put it off, or a busy plan would never be saved.
      else if (session.tasks !== before.tasks && !timers.has(id))
        timers.set(id, setTimeout(saveDagStateNow, SAVE_AFTER_MS, id));
    }
  });
  window.addEventListener("beforeunload", () => {
    for (const id of [...timers.keys()]) saveDagStateNow(id);
  });
}

/** Brings a chat's saved plan back, first in the window and then in the host. It never comes back running. */
export async function restoreTaskGraph(sessionId: string): Promise<void> {
  const projectPath = chatStore.getState().getSessionProject(sessionId);
  if (!projectPath || sessionOf(sessionId)) return;
  try {
    const saved = await chatPersistence.loadDAGStateForPath(projectPath, sessionId);
    if (!saved?.tasks.length || sessionOf(sessionId)) return;
    const { tasks, cancelled, mainTaskSummary, worktreePath } = saved;
    const hasEnded = tasks.every(({ status }) => isTerminalDagStatus(status));
    const hasRun = tasks.some(({ phase, status }) => phase !== undefined && status !== "skipped");
    dagActions.setPlan(sessionId, tasks, {
      projectPath,
      mainTaskSummary,
      worktreePath,
      isRestored: true,
      isCancelled: cancelled,
      isAllComplete: !cancelled && hasEnded,
      isPlanPending: !cancelled && !hasEnded && !hasRun,
      isInterrupted: !cancelled && !hasEnded && hasRun,
    });
    await window.hostAPI.dagRestoreState(sessionId, saved);
  } catch (error) {
    warn("A task graph could not be brought back")(error);
  }
}
