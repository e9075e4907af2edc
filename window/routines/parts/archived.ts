import type { Routine, RoutineRun, RoutineTrigger } from "../../../contract";
import { isSameProjectPath } from "../../chat";
import { needs } from "../needs";
import { type RoutineStatus, routineStatus } from "../texts/labels";

/** Returns a function for whether a routine's project is archived in the studio. The host then skips its runs. */
export function useIsArchived() {
  const archived = needs.useStudioProjects().filter(({ archivedAt }) => archivedAt);
  return ({ target_project }: Routine): boolean =>
    archived.some(({ path }) => isSameProjectPath(path, target_project));
}

export function useStatusOf() {
  const isArchived = useIsArchived();
  return (routine: Routine, triggers?: RoutineTrigger[], runs?: RoutineRun[]): RoutineStatus =>
    isArchived(routine) ? "paused" : routineStatus(routine, triggers, runs);
}
