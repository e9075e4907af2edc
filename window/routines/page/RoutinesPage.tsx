/*
 * Switches between the list, a routine's page and the editor, following the store's `view`; moving
 * between them is done with `setView`, and the components react to the new value. `OneRoutine`
 * loads the view's routine through `useDetail` and decides between loading text, editor, page and
 * a notice that the routine is gone. `from` is handed on between page and editor, so that going
 * back can still reach the project it names. While the tab is visible, what it shows is also
 * marked as seen.
 */
import { useEffect, useState } from "react";
import type { RoutineWithTriggers } from "../../../contract";
import { useTabStore } from "../../chat";
import { useIsStudioMode } from "../../core";
import { useTranslation } from "../../i18n";
import { Button, Loading, Muted, PlusIcon, Stack, takeLostFocus } from "../../kit";
import { RoutineDetail } from "../detail/RoutineDetail";
import { RoutineEditor } from "../editor/RoutineEditor";
import { RoutineListView } from "../list/RoutineListView";
import { needs } from "../needs";
import { BackLink } from "../parts/parts";
import { useRoutinesStore } from "../stores/routinesStore";
import type { RoutineDraft, RoutinesView } from "../stores/routinesView";
import { useRoutineUnreadStore } from "../stores/unreadStore";
import styles from "./page.module.css";
import { RoutineActivity } from "./RoutineActivity";

/**
 * These can be taken once at load: the store creates its actions a single time, and later updates
 * merge into the state without replacing them.
 */
const { setView, getDetail, load } = useRoutinesStore.getState();
const openNew = (prefill?: RoutineDraft) => setView({ kind: "editor", prefill });
const openDetail = (routineId: string) => setView({ kind: "detail", routineId });

export function RoutinesPage() {
  const view = useRoutinesStore((state) => state.view);
  useMarksAsSeen(view);
  // The key resets the scroll position and state when another view is shown.
  const key = view.kind === "list" ? view.kind : `${view.kind}:${view.routineId}`;
  return (
    <div key={key} className={styles.page}>
      <div className={styles.column}>{view.kind === "list" ? <Home /> : <OneRoutine view={view} />}</div>
    </div>
  );
}

function useMarksAsSeen(view: RoutinesView): void {
  // A tab that is open but hidden behind another doesn't count: its id must be the active one of
  // some pane, or runs would be marked as seen that nobody saw.
  const isShown = useTabStore(({ tabs, activeTabIdByPane }) =>
    tabs.some(({ id, type }) => type === "routines" && Object.values(activeTabIdByPane).includes(id)),
  );
  // The editor doesn't show a routine's runs, so only the detail view counts as a look at that
  // routine.
  const shownId = view.kind === "detail" ? view.routineId : null;
  useEffect(() => {
    if (!isShown) return;
    const mark = () => {
      const { markViewed, markRoutineViewed } = useRoutineUnreadStore.getState();
      markViewed();
      if (shownId) markRoutineViewed(shownId);
    };
    mark();
    // Runs that arrive while the user is looking count as seen too. The comparison is by
    // reference, so other changes of the store, such as `loading`, don't mark anything. The
    // returned function ends the subscription when the tab is hidden or another routine is shown.
    return useRoutinesStore.subscribe(({ runs }, before) => runs !== before.runs && mark());
  }, [isShown, shownId]);
}

function Home() {
  const { t } = useTranslation();
  // While there are no routines the activity isn't mounted, and so it doesn't poll either.
  const hasRoutines = useRoutinesStore(({ routines }) => routines.length > 0);
  return (
    <>
      <header className={styles.header}>
        <div>
          <h2>{t("routines:tab.title")}</h2>
          <Muted>{t("routines:tab.subtitle")}</Muted>
        </div>
        <Button ref={takeLostFocus} variant="primary" onClick={() => openNew()}>
          <PlusIcon size={14} />
          {t("routines:tab.newRoutine")}
        </Button>
      </header>
      <div className={hasRoutines ? styles.home : undefined}>
        <section aria-label={t("routines:tab.yourRoutines")}>
          <RoutineListView onNew={openNew} onOpenDetail={openDetail} />
        </section>
        {hasRoutines && <RoutineActivity onOpenDetail={openDetail} />}
      </div>
    </>
  );
}

/** The routine; undefined while loading, null if it doesn't exist. With `follows`, it's reloaded after changes. */
function useDetail(routineId: string | undefined, follows: boolean) {
  const [detail, setDetail] = useState<RoutineWithTriggers | null>();
  useEffect(() => {
    if (!routineId) return;
    // A slow answer for the previous routine must not replace the present one. The cleanup clears
    // this flag, and `read` then drops whatever arrives.
    let isCurrent = true;
    const read = () => getDetail(routineId).then((found) => isCurrent && setDetail(found));
    void read();
    void load();
    const stop = follows ? window.routinesAPI.onChanged(read) : undefined;
    return () => {
      isCurrent = false;
      stop?.();
    };
  }, [routineId, follows]);
  // Without an id there is nothing to wait for. Null instead of undefined keeps the editor of a
  // new routine from being stuck at the loading text.
  return routineId ? detail : null;
}

function OneRoutine({ view }: { view: Exclude<RoutinesView, { kind: "list" }> }) {
  const { t } = useTranslation();
  const { routineId, from } = view;
  const isStudio = useIsStudioMode();
  // Only the page follows changes; the editor keeps the `existing` it was opened with, so an event
  // from the host can't exchange it while the user is writing.
  const detail = useDetail(routineId, view.kind === "detail");
  const toDetail = (id: string) => setView({ kind: "detail", routineId: id, from });
  const toList = () => {
    setView({ kind: "list" });
    // Outside the studio, the origin's page would replace the open project.
    if (from && isStudio) needs.openProjectPage(from.path);
  };

  // This has to come first: undefined means that the answer is still due, and further down it
  // would pass for a routine that is gone.
  if (detail === undefined) return <Loading>{t("routines:tab.loadingRoutine")}</Loading>;
  // The editor opens for a loaded routine or, without an id, for a new one. An id whose routine
  // doesn't exist falls through to the notice at the end. The key is made from the prefill's
  // content, so a different draft mounts a fresh editor instead of keeping the state of the last
  // one.
  if (view.kind === "editor" && (detail || !routineId))
    return (
      <RoutineEditor
        key={view.prefill && JSON.stringify(view.prefill)}
        existing={detail}
        prefill={view.prefill}
        onClose={routineId ? () => toDetail(routineId) : toList}
        onSaved={({ id }) => toDetail(id)}
      />
    );
  if (detail)
    return (
      <RoutineDetail
        {...detail}
        onBack={toList}
        onEdit={() => setView({ kind: "editor", routineId, from })}
      />
    );
  return (
    <Stack>
      <BackLink data-testid={`routine-${view.kind}-back`} onClick={toList}>
        {t("routines:tab.backToRoutines")}
      </BackLink>
      <Muted>{t("routines:tab.routineGone")}</Muted>
    </Stack>
  );
}
