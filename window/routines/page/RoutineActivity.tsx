/*
 * Shows the latest runs in two groups, those in progress and those that have ended. They are read
 * with `peekRuns` into local state, because the store's own `runs` may belong to a single routine.
 * Both a timer and the host's change events cause a read, and its result sets the pace: while a
 * run is in progress, the timer and the clock go faster. Rows look up names in the store and
 * report clicks through `onOpenDetail`.
 */
import { useEffect, useState } from "react";
import type { RoutineRun } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Badge, ChevronRightIcon, ClockIcon, EmptyState, ErrorText, Muted, useNow } from "../../kit";
import { Cut, SectionLabel } from "../parts/parts";
import { RunStatusPill, statusLabel } from "../parts/RunStatusPill";
import { LIVE_POLL_MS, useEvery } from "../parts/useEvery";
import { useRoutinesStore } from "../stores/routinesStore";
import { runNoteText } from "../texts/runNotes";
import { formatRunTimes, formatShortDateTime } from "../texts/times";
import styles from "./page.module.css";

/**
 * The pace while no run is in progress, for the reads as well as for `now`.
 */
const RESTING_POLL_MS = 10_000;
const RECENT_RUNS = 6;

interface ActivityProps {
  onOpenDetail(routineId: string): void;
}

/** The runs of all routines, beside their list. */
export function RoutineActivity({ onOpenDetail }: ActivityProps) {
  const { t } = useTranslation();
  const [runs, setRuns] = useState<RoutineRun[]>();
  // Before the first answer `runs` is undefined and both lists are empty, so neither group shows.
  // The empty state below tests for a length of 0 and therefore doesn't flash up while loading.
  const running = runs?.filter(({ status }) => status === "running") ?? [];
  // The cut comes after the filter, so running runs don't use up places: of 2 running and 9 ended
  // runs, both running ones and the first 6 ended ones are listed.
  const recent = runs?.filter(({ status }) => status !== "running").slice(0, RECENT_RUNS) ?? [];
  const isLive = running.length > 0;
  const now = useNow(isLive ? 1000 : RESTING_POLL_MS);

  useEvery(isLive ? LIVE_POLL_MS : RESTING_POLL_MS, () => peekRuns().then(setRuns));
  // `useEvery` first fires after a whole interval, so this effect does the first read. What
  // `onChanged` returns becomes the cleanup.
  useEffect(() => {
    const read = () => void peekRuns().then(setRuns);
    read();
    return window.routinesAPI.onChanged(read);
  }, []);

  const rows = (list: RoutineRun[]) =>
    list.map((run) => <RunRow key={run.id} run={run} now={now} onOpenDetail={onOpenDetail} />);
  return (
    <aside className={styles.rail} aria-label={t("routines:tab.activity")}>
      {isLive && (
        <div className={styles.section}>
          <SectionLabel>
            {t("routines:activity.runningNow")}
            <Badge>{running.length}</Badge>
            <span className={styles.live}>
              <RunStatusPill status="running" dot="pulse" showLabel label={t("routines:activity.live")} />
            </span>
          </SectionLabel>
          {rows(running)}
        </div>
      )}
      {recent.length > 0 && (
        <div className={styles.section}>
          <SectionLabel>
            {t("routines:activity.recentRuns")}
            <Badge>{recent.length}</Badge>
          </SectionLabel>
          {rows(recent)}
        </div>
      )}
      {runs?.length === 0 && (
        <div className={styles.resting}>
          <EmptyState
            icon={ClockIcon}
            title={t("routines:activity.noRunsTitle")}
            detail={t("routines:activity.noRunsBody")}
          />
        </div>
      )}
    </aside>
  );
}

/**
 * The component above can use this constant although it's declared later, because its body runs
 * only when it's rendered, after the module has been evaluated.
 */
const { peekRuns } = useRoutinesStore.getState();

/**
 * A run without a `routine_id` has no page to open, so its row is disabled and has no chevron.
 */
function RunRow({ run, now, onOpenDetail }: ActivityProps & { run: RoutineRun; now: number }) {
  const { t } = useTranslation();
  const { routine_id, status, started_at } = run;
  // The present name comes first, so a rename also shows on older runs. If the routine isn't in
  // the list, or its name is empty, `||` falls through to the run's label and then to a generic
  // text.
  const presentName = useRoutinesStore(({ routines }) => routines.find(({ id }) => id === routine_id)?.name);
  const name = presentName || run.label || t("routines:activity.routineFallback");
  const label = statusLabel(status);
  const facts = `${label} · ${formatRunTimes(run, now)}`;
  // This is false for a run that didn't fail; `filter(Boolean)` then drops it from the accessible
  // name, which reads just "name, facts".
  const note = status === "failed" && runNoteText(run.note, run.isLast);
  return (
    <button
      type="button"
      className={styles.run}
      disabled={!routine_id}
      title={`${name} • ${label} • ${formatShortDateTime(started_at)}`}
      aria-label={[name, facts, note].filter(Boolean).join(", ")}
      onClick={() => routine_id && onOpenDetail(routine_id)}
    >
      <RunStatusPill status={status} />
      <Cut>{name}</Cut>
      {routine_id && <ChevronRightIcon size={14} />}
      <Muted>{` ${facts} `}</Muted>
      {note && (
        <ErrorText role="note" title={note}>
          {note}
        </ErrorText>
      )}
    </button>
  );
}
