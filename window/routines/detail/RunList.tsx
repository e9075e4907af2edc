/*
 * Lists the runs of a routine as buttons, with the time and a status pill on each. Clicking one
 * reports its id to the parent, which passes the chosen run back as `selected`. That run also goes
 * to useSeenRuns, which remembers it as seen and tells which other runs still need the mark for
 * new ones.
 */
import type { RoutineRun } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Loading, Muted } from "../../kit";
import { Card, SectionLabel } from "../parts/parts";
import { RunStatusPill, statusLabel } from "../parts/RunStatusPill";
import { formatFullDateTime, formatRunTime } from "../texts/times";
import styles from "./detail.module.css";
import { isRunning } from "./kicks";
import { useSeenRuns } from "./useSeenRuns";

interface RunListProps {
  routineId: string;
  runs: RoutineRun[];
  /**
   * Has to be the same object as in `runs`, because the rows are compared with it by identity.
   */
  selected: RoutineRun | undefined;
  now: number;
  isLoaded: boolean;
  /** "Run now" was pressed, but the run isn't in the list yet */
  isStarting: boolean;
  onSelect(runId: string): void;
}

export function RunList({ routineId, runs, selected, now, isLoaded, isStarting, onSelect }: RunListProps) {
  const { t } = useTranslation();
  const isUnseen = useSeenRuns(routineId, selected);
  // A run that is about to start counts as content, so its row replaces the loading and "no runs"
  // notices.
  const isEmpty = runs.length === 0 && !isStarting;

  // The selected run is drawn as seen right away, since useSeenRuns records it only in an effect
  // after rendering. Unfinished runs don't count as unseen either, so a running one keeps its
  // pulsing dot.
  function mark(run: RoutineRun) {
    const { status } = run;
    if (run === selected || !isUnseen(run))
      return <RunStatusPill status={status} dot={isRunning(run) ? "pulse" : "still"} />;
    return (
      <RunStatusPill
        status={status}
        dot="ring"
        label={t("routines:runHistory.unseenAriaLabel", { status: statusLabel(status) })}
      />
    );
  }

  return (
    <Card data-testid="routine-run-list">
      <SectionLabel>{t("routines:runHistory.title")}</SectionLabel>
      {isEmpty && !isLoaded && <Loading>{t("routines:runHistory.loading")}</Loading>}
      {isEmpty && isLoaded && <Muted>{t("routines:runHistory.noRunsYet")}</Muted>}
      {!isEmpty && (
        <div className={styles.runs}>
          {isStarting && (
            <div role="status" className={styles.run} data-testid="routine-run-starting">
              {t("routines:runHistory.starting")}
              <RunStatusPill status="running" dot="pulse" />
            </div>
          )}
          {runs.map((run) => (
            <button
              type="button"
              key={run.id}
              className={styles.run}
              aria-current={run === selected}
              title={formatFullDateTime(run.started_at)}
              data-testid={`routine-run-item-${run.id}`}
              onClick={() => onSelect(run.id)}
            >
              {formatRunTime(run.started_at, now)}
              {mark(run)}
            </button>
          ))}
        </div>
      )}
    </Card>
  );
}
