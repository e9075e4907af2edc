/*
 * Passes the host's task graph events on to the store's actions and then starts the saving of
 * changed plans. The handlers cover all chats, and each event names the plan it's about. Also
 * tells whether a chat may start work without a click.
 */
import { PermissionMode } from "../../../contract";
import { chatStore } from "../../chat";
import { dagActions, sessionOf } from "./dagStore";
import { readTaskGraphAgain, saveChangedPlans } from "./savedState";

/** Plans start without a click only in chats with full permissions. */
export const startsWorkUnasked = (chatId: string): boolean =>
  chatStore.getState().getChatStateBySession(chatId)?.permissionMode === PermissionMode.EverythingYes;

/** Keeps the store up to date with the host, and saves changes. */
export function followTaskGraphs(): void {
  const { ipc } = window.hostAPI;
  ipc.on("dag:plan-changed", (_event, { sessionId }) => {
    // A reload puts a plan at rest, so a running one is left out. The comparison with false also
    // leaves out chats that have no plan in the store.
    if (sessionOf(sessionId)?.isExecuting === false) void readTaskGraphAgain(sessionId);
  });
  ipc.on("dag:resume-plan", (_event, { sessionId, taskId }) => dagActions.resumePlan(sessionId, taskId));
  ipc.on("dag:tasks-ready", (_event, change) => dagActions.onTasksReady(change));
  ipc.on("dag:task-completed", (_event, { sessionId, taskId, newlyReadyTasks }) =>
    dagActions.onTaskCompleted(sessionId, taskId, newlyReadyTasks),
  );
  ipc.on("dag:task-updated", (_event, { sessionId, taskId, task }) =>
    dagActions.patchTask(sessionId, taskId, task),
  );
  ipc.on("dag:all-complete", (_event, { sessionId }) => dagActions.onAllComplete(sessionId));
  saveChangedPlans();
}
