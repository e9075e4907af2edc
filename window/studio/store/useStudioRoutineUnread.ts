import { isSameProjectPath } from "../../chat";
import { isRoutineUnread, useRoutinesStore, useRoutineUnreadStore } from "../../routines";
import { useStudioProjects } from "./studioProjectsStore";

/** The routines outside archived projects, and which of them have new runs. */
export function useStudioRoutineUnread() {
  const archived = useStudioProjects().filter(({ archivedAt }) => archivedAt);
  const seen = useRoutineUnreadStore();
  const visibleRoutines = useRoutinesStore(({ routines }) => routines).filter(
    ({ target_project }) => !archived.some(({ path }) => isSameProjectPath(path, target_project)),
  );
  const unread = visibleRoutines.map(({ id }) => id).filter((id) => isRoutineUnread(seen, id));
  return { visibleRoutines, unread };
}
