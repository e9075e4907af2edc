import { useRoutinesStore } from "./routinesStore";
import { useRoutineUnreadStore } from "./unreadStore";

/** Keeps both stores up to date with the host. */
export function followRoutines(): void {
  useRoutinesStore.getState().initListener();
  void useRoutineUnreadStore.getState().refresh();
  useRoutineUnreadStore.getState().initListener();
}
