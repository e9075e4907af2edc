import { isSameProjectPath } from "../../chat";
import { isRoutineUnread, useRoutinesStore, useRoutineUnreadStore } from "../../routines";
import { useStudioProjects } from "./studioProjectsStore";

/** The routines outside archived projects, and which of them have new runs. */
export function useStudioRoutineUnread() {
  const archived = useStudioProjects().filter(({ archivedAt }) => archivedAt);
  const unread = useRoutineUnreadStore();
  const visibleRoutines = useRoutinesStore(({ routines }) => routines).filter(
    ({ target_project }) => !archived.some(({ path }) => isSameProjectPath(path, target_project)),
  );
  const isUnread = (id: string) => isRoutineUnread(unread, id);
  return { visibleRoutines, isUnread, anyUnread: visibleRoutines.some(({ id }) => isUnread(id)) };
}
