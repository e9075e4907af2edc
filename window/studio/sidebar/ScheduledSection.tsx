/*
 * Lists the first few routines in a collapsible sidebar section and marks those with new runs. It
 * asks the routines store to load on mount, and takes the rows and unread ids from a shared hook.
 * A click leads either to the routine in its studio project or to its detail view in the routines
 * tab.
 */
import { useEffect, useState } from "react";
import type { Routine } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ClockIcon } from "../../kit";
import { useRoutinesStore } from "../../routines";
import { ScheduledUnreadDot, SlidingLabel } from "../parts/marks";
import { openRoutine, openStudioTab } from "../store/projectActions";
import { readStoredFlag, storeFlag } from "../store/sidebarStore";
import { isStudioProject } from "../store/studioProjectsStore";
import { useStudioRoutineUnread } from "../store/useStudioRoutineUnread";
import { Section } from "./Section";
import styles from "./sidebar.module.css";
import { useShownTabType } from "./useShownTabType";

const OPEN_KEY = "studioScheduledOpen";
/**
 * Limits only the rows, not the count in the heading: with 8 routines, the heading says 8 above 5
 * rows and a button for the rest.
 */
const MOST_ROWS = 5;

export function ScheduledSection() {
  const { t } = useTranslation();
  // Passed as a function, so the stored flag is read only for the first render; later changes go
  // to both the state and the storage.
  const [isOpen, setOpen] = useState(() => readStoredFlag(OPEN_KEY, true));
  const { visibleRoutines, unread } = useStudioRoutineUnread();
  const view = useRoutinesStore(({ view }) => view);
  // Is false unless the routines tab is shown with a routine's details, and then no row is marked
  // as current.
  const currentId = useShownTabType() === "routines" && view.kind === "detail" && view.routineId;
  useEffect(() => void useRoutinesStore.getState().load(), []);

  const openTab = () => void openStudioTab("routines");
  // A routine that targets a studio project opens there, and the return skips the rest. For others
  // the view is set before the tab opens, so that the tab finds the right routine selected.
  const open = ({ id, target_project }: Routine) => {
    if (target_project && isStudioProject(target_project)) return openRoutine(target_project, id);
    useRoutinesStore.getState().setView({ kind: "detail", routineId: id });
    openTab();
  };

  return (
    <Section
      title={t("common:studio.sidebar.scheduled")}
      count={visibleRoutines.length}
      empty={t("common:studio.sidebar.noScheduled")}
      mark={<ScheduledUnreadDot unread={unread} label={t("common:studio.sidebar.scheduledUpdated")} />}
      isOpen={isOpen}
      onToggle={(next) => {
        setOpen(next);
        storeFlag(OPEN_KEY, next);
      }}
    >
      {visibleRoutines.slice(0, MOST_ROWS).map((routine) => (
        <button
          type="button"
          key={routine.id}
          className={styles.item}
          title={routine.name}
          aria-current={routine.id === currentId}
          data-paused={!routine.enabled || undefined}
          onClick={() => open(routine)}
        >
          <ClockIcon size={14} />
          <SlidingLabel>{routine.name}</SlidingLabel>
          <ScheduledUnreadDot
            unread={unread.filter((id) => id === routine.id)}
            label={t("common:studio.sidebar.routineUpdated")}
          />
        </button>
      ))}
      {visibleRoutines.length > MOST_ROWS && (
        <button type="button" className={styles.more} onClick={openTab}>
          {t("common:studio.sidebar.viewAllScheduled")}
        </button>
      )}
    </Section>
  );
}
