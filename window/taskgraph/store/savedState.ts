/*
 * Writes plans from the store to disk and brings them back. Store changes lead to a save, either
 * at once or through one timer per chat. Reads go the other way: the record is loaded, shown to
 * the host, and turned into a plan at rest through `setPlan`. Reads of the same chat run one after
 * another.
 */
import { isTerminalDagStatus, type SavedDagState } from "../../../contract";
import { chatPersistence, chatStore } from "../../chat";
import { LogCategory, logger } from "../../core";
import { dagActions, sessionOf, useDAGStore } from "./dagStore";
import type { DagSession } from "./session";

const SAVE_AFTER_MS = 2000;
/**
 * An entry means that a chat has changes waiting to be written.
 */
const timers = new Map<string, ReturnType<typeof setTimeout>>();

const warn = (what: string) => (error: unknown) =>
  logger.warn(LogCategory.CHAT, `${what}: {}`, String(error));

function buildSavedDagState(sessionId: string, session: DagSession): SavedDagState {
  const tasks = [...session.tasks.values()];
  // A missing id becomes an empty list, which `flat` removes, so tasks without chats add nothing.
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
  // This save covers what a waiting timer would have written, and removing the entry lets the next
  // change start a new one.
  clearTimeout(timers.get(sessionId));
  timers.delete(sessionId);
  const session = sessionOf(sessionId);
  // A plan that another window runs is left to that window, or this one's older view could
  // overwrite its record.
  if (!session?.projectPath || session.runsElsewhere) return;
  chatPersistence
    .saveDAGStateForPath(session.projectPath, sessionId, buildSavedDagState(sessionId, session))
    .catch(warn("A task graph could not be saved"));
}

/** Saves changed plans: new plans and finished work at once, everything else after a short delay. */
export function saveChangedPlans(): void {
  useDAGStore.subscribe(({ sessions }, earlier) => {
    for (const [id, session] of sessions) {
      const before = earlier.sessions.get(id);
      // Also true for a plan seen for the first time, as `before` is undefined then. A restored
      // plan has just come from the record and isn't written back.
      if (session.planNumber !== before?.planNumber) {
        if (!session.isRestored) saveDagStateNow(id);
      } else if (
        session.isCancelled !== before.isCancelled ||
        session.counts.settled !== before.counts.settled ||
        session.tasks.size !== before.tasks.size
      )
        saveDagStateNow(id);
      // Further changes don't restart the timer, or a busy plan would never be saved.
      else if (session.tasks !== before.tasks && !timers.has(id))
        timers.set(id, setTimeout(saveDagStateNow, SAVE_AFTER_MS, id));
    }
  });
  window.addEventListener("beforeunload", () => {
    for (const id of [...timers.keys()]) saveDagStateNow(id);
  });
}

/** Loads a chat's saved plan, but doesn't start it. */
export const restoreTaskGraph = (sessionId: string): Promise<void> =>
  inOrder(sessionId, async () => {
    if (!sessionOf(sessionId)) await read(sessionId);
  });

/** Reloads a plan from its record and the host, because another window may have changed it or be running it. */
export const readTaskGraphAgain = (sessionId: string): Promise<void> =>
  inOrder(sessionId, () => read(sessionId));

const reads = new Map<string, Promise<void>>();
function inOrder(sessionId: string, work: () => Promise<void>): Promise<void> {
  // The next read starts when the one before it has finished. A rejection would make later reads
  // of this chat be skipped, so `read` catches loading errors itself.
  const next = (reads.get(sessionId) ?? Promise.resolve()).then(work);
  reads.set(sessionId, next);
  return next;
}

async function read(sessionId: string): Promise<void> {
  const before = sessionOf(sessionId);
  const projectPath = before?.projectPath ?? chatStore.getState().getSessionProject(sessionId);
  if (!projectPath) return;
  try {
    const saved = await chatPersistence.loadDAGStateForPath(projectPath, sessionId);
    if (!saved?.tasks.length) return;
    const runsElsewhere = await window.hostAPI.dagRestoreState(sessionId, saved);
    // Each change to a plan puts a new object into the store. If that happened during the two
    // waits, the loaded record is out of date and is dropped.
    if (sessionOf(sessionId) !== before) return;
    const { tasks, cancelled: isCancelled, mainTaskSummary, worktreePath } = saved;
    const hasEnded = tasks.every(({ status }) => isTerminalDagStatus(status));
    // Decides between approving and resuming. If one task has a phase and isn't skipped, an open
    // plan comes back as interrupted; if no task has a phase, it comes back as pending and waits
    // for approval.
    const hasRun = tasks.some(({ phase, status }) => phase !== undefined && status !== "skipped");
    const isOpen = !isCancelled && !hasEnded && !runsElsewhere;
    // At most one of cancelled, complete, pending and interrupted is set. None of the last two is
    // set while another window runs the plan.
    dagActions.setPlan(sessionId, tasks, {
      projectPath,
      mainTaskSummary,
      worktreePath,
      isRestored: true,
      isCancelled,
      runsElsewhere: runsElsewhere && !hasEnded,
      isAllComplete: !isCancelled && hasEnded,
      isPlanPending: isOpen && !hasRun,
      isInterrupted: isOpen && hasRun,
    });
  } catch (error) {
    warn("A task graph could not be brought back")(error);
  }
}
