import { basename } from "node:path";
import {
  ROUTINE_FAILURE_MESSAGES,
  type Routine,
  type RoutineNotice,
  type RoutineRun,
  type RoutineWithTriggers,
  readRoutineNotifications,
  runsAgain,
} from "../../../contract";
import type { Windows } from "../../windows/windows";

export type Notices = ReturnType<typeof createNotices>;

export function createNotices(windows: Pick<Windows, "list" | "send" | "onListen">) {
  const kept: RoutineNotice[] = [];
  /**
   * A routine is a task that an agent does at set times. This holds the reasons why routines couldn't run, by the
   * routine's id. The user is told each reason only once.
   */
  const obstacles = new Map<string, RoutineNotice["code"]>();

  function tell(notice: RoutineNotice): void {
    for (const page of windows.list()) windows.send(page, "routines:notify", notice);
  }

  function tellOnce(
    { id, name, target_project }: Routine,
    code: RoutineNotice["code"],
    project = target_project,
  ) {
    if (obstacles.get(id) === code || windows.list().length === 0) return;
    obstacles.set(id, code);
    tell({ code, level: "info", params: { name, ...(project && { project: basename(project) }) } });
  }

  function tellKept(): void {
    if (windows.list().length > 0) kept.splice(0).forEach(tell);
  }
  windows.onListen("routines:notify", tellKept);

  return {
    waiting: (routine: Routine) =>
      tellOnce(routine, routine.target_project ? "waitingForProject" : "waitingForWindow"),

    ended(stored: RoutineWithTriggers, { status, note }: RoutineRun, project: string | null): void {
      const { routine } = stored;
      if (note === ROUTINE_FAILURE_MESSAGES.projectArchived) {
        tellOnce(routine, "projectArchivedSkip", project);
        return;
      }
      obstacles.delete(routine.id);
      const { name } = routine;
      const { onDone, onFail } = readRoutineNotifications(routine);
      if (status === "done" && onDone) tell({ code: "runFinished", level: "success", params: { name } });
      if (status !== "failed" || !onFail) return;
      tell({
        code: note ? "runFailedReason" : "runFailed",
        level: "error",
        params: { name, ...(note && { reason: note, isLast: !runsAgain(stored) }) },
      });
    },

    /** tells the user that the routine was paused; if no window is open, the next one shows this */
    paused({ name, consecutive_failures: count }: Routine): void {
      kept.push({ code: "autoDisabled", level: "error", params: { name, count } });
      tellKept();
    },
  };
}
