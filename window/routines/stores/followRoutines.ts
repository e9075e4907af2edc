import { useRoutinesStore } from "./routinesStore";
import { useRoutineUnreadStore } from "./unreadStore";

/** Has both stores follow the host for as long as the window is open. */
export function followRoutines(): void {
  useRoutinesStore.getState().initListener();
  void useRoutineUnreadStore.getState().refresh();
  useRoutineUnreadStore.getState().initListener();
}
