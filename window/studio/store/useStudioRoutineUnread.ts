import { isRoutineUnread, useIsArchived, useRoutinesStore, useRoutineUnreadStore } from "../../routines";

/** The routines outside archived projects, and which of them have new runs. */
export function useStudioRoutineUnread() {
  const isArchived = useIsArchived();
  const seen = useRoutineUnreadStore();
  const visibleRoutines = useRoutinesStore(({ routines }) => routines).filter(
    (routine) => !isArchived(routine),
  );
  const unread = visibleRoutines.map(({ id }) => id).filter((id) => isRoutineUnread(seen, id));
  return { visibleRoutines, unread };
}
