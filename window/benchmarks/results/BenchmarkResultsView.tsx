/*
 * Lets the user pick a benchmark run and shows its progress, charts and table of cases. The
 * results hook is called once at the top and its result is handed down, so the selector, the
 * progress block and the run controls share one selection. Picking a run sets the uid in the hook,
 * and the sections below follow from the selected run and cases that it returns. A click on a case
 * travels back up, opens its chat and then closes the settings.
 */
import { useCallback, useState } from "react";
import { type BenchmarkRun, NO_WINDOW } from "../../../contract";
import { isSameProjectPath } from "../../chat";
import { getPathSeparator, pathBaseName } from "../../core";
import { useTranslation } from "../../i18n";
import { Badge, Button, ChevronDownIcon, InlineResultLine, Popover } from "../../kit";
import shared from "../benchmarks.module.css";
import { ProgressTrack, Section } from "../parts";
import { CaseTable } from "./CaseTable";
import { type ShownCase, statusStyles } from "./caseStatus";
import { totalsOf } from "./figures";
import { readList, reasonText, runName, startDate } from "./formats";
import { Overview } from "./Overview";
import { RunControls } from "./RunControls";
import styles from "./results.module.css";
import { type BenchmarkResults, openCaseChat, useBenchmarkResults } from "./useBenchmarkResults";

interface Props {
  project: string;
  autoSelectUid?: string;
  onCloseSettings(): void;
}

export function BenchmarkResultsView({ project, autoSelectUid, onCloseSettings }: Props) {
  const { t } = useTranslation();
  const results = useBenchmarkResults(autoSelectUid);
  const { selectedRun, cases, restartError } = results;
  // The settings close only if opening the chat gave a truthy result. A rejected call becomes
  // false, so the user stays on this page. The callback is memoised because CaseTable and its rows
  // compare props by identity; a new function on each render would draw the whole table again.
  const handleOpenChat = useCallback(
    async (one: ShownCase) => {
      if (selectedRun && (await openCaseChat(project, selectedRun, one).catch(() => false)))
        onCloseSettings();
    },
    [project, selectedRun, onCloseSettings],
  );
  // The charts need at least one case: without cases there are no chart columns, and the pass rate
  // chart reads the first one. The table has its own text for an empty list, so it needs no such
  // condition.
  return (
    <>
      <Section title={t("settings:benchmark.resultsTab")}>
        <RunSelector results={results} />
        {restartError && (
          <InlineResultLine tone="error">
            {t("settings:benchmarkResults.restartFailed", { error: restartError })}
          </InlineResultLine>
        )}
        {selectedRun && <Progress run={selectedRun} results={results} project={project} />}
      </Section>
      {selectedRun && cases.length > 0 && <Overview cases={cases} />}
      {selectedRun && <CaseTable cases={cases} onOpen={handleOpenChat} />}
    </>
  );
}

/**
 * Used both for the closed selector and for each entry of its list, so a run looks the same in
 * both places.
 */
function RunColumns({ run }: { run: BenchmarkRun }) {
  // These fields hold lists as JSON text, so they are read into arrays before being joined. The
  // title repeats the joined text as a tooltip.
  const list = (json: string) => <span title={readList(json).join(", ")}>{readList(json).join(", ")}</span>;
  return (
    <span className={styles.runColumns}>
      <strong title={`${runName(run)}\n${run.project}`}>
        {runName(run)}
        <small className={styles.runProject}>{pathBaseName(run.project, getPathSeparator())}</small>
      </strong>
      <span>{startDate(run)}</span>
      <Badge className={styles.statusBadge} tone={statusStyles(run.status)}>
        {run.status}
      </Badge>
      {list(run.selected_languages)}
      {list(run.small_models)}
      {list(run.large_models)}
    </span>
  );
}

function RunSelector({ results: { runs, selectedRun, setSelectedUid } }: { results: BenchmarkResults }) {
  const { t } = useTranslation();
  // The button's rectangle doubles as the open flag: undefined means closed, and a value tells the
  // popover where to appear and how wide its content should be. It is measured at the click, so it
  // doesn't follow later layout changes.
  const [anchor, setAnchor] = useState<DOMRect>();
  // Clearing the anchor closes the list in the same update that changes the selection.
  const choose = (uid: string) => {
    setSelectedUid(uid);
    setAnchor(undefined);
  };
  return (
    <>
      <button
        type="button"
        className={styles.runSelect}
        aria-expanded={Boolean(anchor)}
        onClick={(event) => setAnchor(event.currentTarget.getBoundingClientRect())}
      >
        {selectedRun ? <RunColumns run={selectedRun} /> : t("settings:benchmark.selectRunPlaceholder")}
        <ChevronDownIcon size={14} />
      </button>
      {anchor && (
        <Popover
          anchorRect={anchor}
          align="start"
          onClose={() => setAnchor(undefined)}
          className={styles.runList}
        >
          <div style={{ width: anchor.width - 10 }}>
            {runs.map((run) => (
              <button key={run.uid} type="button" onClick={() => choose(run.uid)}>
                <RunColumns run={run} />
              </button>
            ))}
            {!runs.length && <p className={shared.empty}>{t("settings:benchmark.noRunsYet")}</p>}
          </div>
        </Popover>
      )}
    </>
  );
}

/** Explains why a run is paused, and whether this window can continue it. */
function Obstacle({ run, isShownHere }: { run: BenchmarkRun; isShownHere: boolean }) {
  const { t } = useTranslation();
  const { project, status } = run;
  const isPaused = status === "paused";
  // False unless the run is paused, so a reason that is still stored on a run with another status
  // isn't shown. A paused run without a reason shows no error line either.
  const reason = isPaused && run.pause_reason;
  return (
    <>
      {reason && (
        <InlineResultLine tone="error">
          {reason === NO_WINDOW
            ? t("settings:benchmarkResults.pausedWithoutWindow")
            : t("settings:benchmarkResults.pausedBecause", { reason: reasonText(reason) })}
        </InlineResultLine>
      )}
      {!isShownHere && (
        <p className={shared.note}>
          {t(`settings:benchmarkResults.${isPaused ? "openProject" : "openProjectForChats"}`, { project })}
        </p>
      )}
    </>
  );
}

/**
 * Combines the totals of the selected run with its controls and its log. The window's project is
 * needed only to tell whether the run belongs to it.
 */
function Progress({
  run,
  results,
  project,
}: {
  run: BenchmarkRun;
  results: BenchmarkResults;
  /** the project that the window shows */
  project: string;
}) {
  const { t } = useTranslation();
  // Nothing resets this when another run is selected, because the component has no key: open
  // details stay open for the next run. If the log is empty, the button and the list are both
  // hidden, but the choice is kept.
  const [showDetails, setShowDetails] = useState(false);
  const { cases, statusLog } = results;
  // The flag is a number, and only 1 means that the run has tests. It changes what counts as
  // finished: with three cases passed and one at chat_completed, progress is 75% with tests and
  // 100% without them.
  const totals = totalsOf(cases, run.build_and_test === 1);
  const label = t("settings:benchmark.overallProgress");
  return (
    <>
      <div className={shared.spread}>
        <span>{label}</span>
        <strong>{totals.progress}%</strong>
      </div>
      <ProgressTrack label={label} value={totals.progress} active={run.status === "running"} />
      <div className={shared.row}>
        <span className={shared.grows}>
          {t("settings:benchmarkResults.countersBase", totals)}
          {totals.error > 0 && t("settings:benchmarkResults.countersErrors", totals)}
          {t("settings:benchmarkResults.countersRemaining", totals)}
        </span>
        {statusLog.length > 0 && (
          <Button variant="quiet" aria-expanded={showDetails} onClick={() => setShowDetails(!showDetails)}>
            {t(showDetails ? "settings:benchmark.hideDetails" : "settings:benchmark.showDetails")}
          </Button>
        )}
        <RunControls run={run} totals={totals} results={results} />
      </div>
      <Obstacle run={run} isShownHere={isSameProjectPath(run.project, project)} />
      {showDetails && statusLog.length > 0 && (
        <ul className={styles.statusList}>
          {statusLog.map(({ key, text }) => (
            <li key={key}>{text}</li>
          ))}
        </ul>
      )}
    </>
  );
}
