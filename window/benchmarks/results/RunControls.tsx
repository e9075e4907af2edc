/*
 * Offers the actions that fit the status of a run: start, pause or resume while it is open,
 * restart once it has ended with something to repeat, and delete at any time. Pausing and resuming
 * act at once. Restart and delete first store a question with the function to call, and one shared
 * dialog shows it and calls that function on confirmation.
 */
import { useState } from "react";
import type { BenchmarkRun } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button, ConfirmModal, PauseIcon, PlayIcon, RefreshIcon, TrashIcon } from "../../kit";
import type { totalsOf } from "./figures";
import { runName, startDate } from "./formats";
import styles from "./results.module.css";
import type { BenchmarkResults } from "./useBenchmarkResults";

/**
 * Each pair holds the tooltip first and the question second; the code below takes them apart by
 * position.
 */
const RESTARTS = {
  empty: ["settings:benchmark.restartEmptyTooltip", "settings:benchmark.restartConfirmEmpty"],
  all: ["settings:benchmark.restartEntireTooltip", "settings:benchmark.restartConfirmAllFailed"],
  some: ["settings:benchmark.restartFailedTooltip", "settings:benchmark.restartConfirmSomeFailed"],
} as const;

interface Props {
  run: BenchmarkRun;
  totals: ReturnType<typeof totalsOf>;
  results: BenchmarkResults;
}

export function RunControls({ run, totals, results }: Props) {
  const { t } = useTranslation();
  const { total, failed, error } = totals;
  // Undefined means that no dialog is open. `work` is stored as a bare function and called without
  // its object, so restartRun and deleteRun can't rely on `this`.
  const [asked, setAsked] = useState<{ text: string; action: string; work(run: BenchmarkRun): void }>();
  const { isProcessing } = results;
  const isRunning = run.status === "running";
  // Open runs can be continued, so they get no restart button. A closed run gets one only if it
  // has no cases or at least one failure or error.
  const isOpen = isRunning || run.status === "paused" || run.status === "queued";
  const turn = t(isRunning ? "settings:benchmark.pauseTooltip" : "settings:benchmark.resumeTooltip");
  const unlessBusy = (label: string) => (isProcessing ? t("settings:benchmark.processing") : label);
  // The test for an empty run has to come first, because 0 failures also equal a total of 0. With
  // 5 cases, 3 failed and 2 errors choose "all", while 3 failures alone choose "some".
  const [restartTooltip, restartQuestion] =
    RESTARTS[!total ? "empty" : failed + error === total ? "all" : "some"];
  const [restart, remove] = [t("settings:benchmark.restart"), t("settings:benchmark.delete")];
  const deleteQuestion = t("settings:benchmarkResults.deleteConfirm", {
    name: runName(run),
    date: startDate(run),
  });
  const restartText = `${t(restartQuestion)}\n\n${t("settings:benchmarkResults.restartDeletes", totals)}`;
  // The text up to the first blank line becomes the title of the dialog and the rest its body, so
  // the blank line in restartText is what separates the two.
  const [question, ...explanation] = asked?.text.split("\n\n") ?? [];
  const close = () => setAsked(undefined);
  return (
    <>
      {isOpen && (
        <Button title={turn} disabled={isProcessing} onClick={() => results.pauseOrResume(run)}>
          {isRunning ? <PauseIcon size={14} /> : <PlayIcon size={14} />}
          {unlessBusy(run.status === "queued" ? t("settings:benchmark.start") : turn)}
        </Button>
      )}
      {!isOpen && (!total || failed + error > 0) && (
        <Button
          title={t(restartTooltip)}
          disabled={isProcessing}
          onClick={() => setAsked({ text: restartText, action: restart, work: results.restartRun })}
        >
          <RefreshIcon size={14} />
          {unlessBusy(restart)}
        </Button>
      )}
      <Button
        title={t("settings:benchmark.deleteRunTooltip")}
        disabled={isProcessing}
        onClick={() => setAsked({ text: deleteQuestion, action: remove, work: results.deleteRun })}
      >
        <TrashIcon size={14} />
        {isProcessing ? t("settings:benchmark.deleting") : remove}
      </Button>
      {asked && (
        <ConfirmModal
          tone="danger"
          title={question}
          onCancel={close}
          actions={
            <>
              <Button autoFocus onClick={close}>
                {t("common:buttons.cancel")}
              </Button>
              <Button
                variant="danger"
                onClick={() => {
                  // The dialog closes before the work starts. `asked` still holds the question
                  // here, because setting the state doesn't change the value this handler has
                  // captured.
                  close();
                  asked.work(run);
                }}
              >
                {asked.action}
              </Button>
            </>
          }
        >
          <p className={styles.lines}>{explanation.join("\n\n")}</p>
        </ConfirmModal>
      )}
    </>
  );
}
