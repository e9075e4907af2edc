/*
 * Shows what a task needs from the user, either when it is paused or when it is up for review.
 * PausedPanel sends the decision to the store right away, while HumanReviewPanel explains the
 * failure and leads to the chat. Both work from the task alone, apart from the countdown and the
 * plan's state, which come from hooks.
 */
import type { DagTask } from "../../../contract";
import { useTranslation } from "../../i18n";
import { Button } from "../../kit";
import { splitRateLimitWait } from "../../transcript";
import { dagActions } from "../store/dagStore";
import { isRateLimitPaused, isSelfHealingPause, judgementOf, MOST_AUTO_RETRIES } from "../store/session";
import { buildTestMatrix, statusIn } from "../store/testMatrix";
import { Decisions, Notice, ResolveInChatButton, toned, useSecondsLeft } from "./marks";
import styles from "./TaskList.module.css";

interface PanelProps {
  sessionId: string;
  task: DagTask;
}

/**
 * Provider errors and stops share the plain paused title, which also serves a pause without a
 * kind.
 */
const TITLES = {
  rate_limit: "chat:missionControl.paused.rateLimited",
  critical_finding: "chat:missionControl.paused.criticalIssue",
  provider_error: "chat:missionControl.phases.paused",
  stopped: "chat:missionControl.phases.paused",
} as const;

export function PausedPanel({ sessionId, task }: PanelProps) {
  const { t } = useTranslation();
  const secondsLeft = useSecondsLeft(task);
  const isLimited = isRateLimitPaused(task);
  const { kind, message, details } = task.pauseInfo ?? {};
  const isWarning = kind === "critical_finding";
  // The 0 just gives the split a number to work on; the note below isn't built from it while the
  // time is unknown. `wait` holds the remaining values for the translated text.
  const { isLong, ...wait } = splitRateLimitWait(secondsLeft ?? 0);
  // A pause that heals itself shows the countdown, or nothing if the time is unknown; 0 seconds
  // still counts as known. Any other pause gets the text about the retry limit, but the heading
  // shows the note only for rate limits, so a critical finding never carries it.
  const note = isSelfHealingPause(task)
    ? secondsLeft !== undefined &&
      t(isLong ? "chat:missionControl.paused.retryInMinutes" : "chat:missionControl.paused.retryIn", {
        ...wait,
        count: task.rateLimitAutoRetryCount ?? 0,
        max: MOST_AUTO_RETRIES,
      })
    : t("chat:missionControl.paused.autoRetryLimitReached");
  // Returns a handler, so calling `decide("retry")` while rendering dispatches nothing until the
  // click.
  const decide = (type: "retry" | "skip") => () =>
    dagActions.dispatchPausedAction(sessionId, task.id, { type });
  // For a critical finding the main button reads differently but sends the same `retry`.
  return (
    <div className={styles.section}>
      <Notice tone="warning" data-testid="paused-panel">
        <h4>
          {t(TITLES[kind ?? "stopped"])}
          {isLimited && <span className={styles.facts}>{note}</span>}
        </h4>
        <p>
          {message}
          {details?.suggestion &&
            `\n${t("chat:missionControl.escalationCard.suggestedChangesLabel")}${details.suggestion}`}
        </p>
        <Decisions sessionId={sessionId}>
          <Button variant="primary" onClick={decide("retry")}>
            {t(isWarning ? "chat:missionControl.paused.buildAnyway" : "chat:missionControl.paused.retryNow")}
          </Button>
          <Button onClick={decide("skip")}>{t("common:buttons.skip")}</Button>
        </Decisions>
      </Notice>
    </div>
  );
}

/**
 * The diagnosis from the verdict comes first and the fail reason stands in for it, with a heading
 * to match. If both are missing, the block is left out.
 */
export function HumanReviewPanel({ sessionId, task }: PanelProps) {
  const { t } = useTranslation();
  const { revisionVerdict: verdict, refinementRounds: rounds = 0, failReason } = task;
  // A verdict without a judgement leaves all three undefined, so the blocks fall back or
  // disappear.
  const { diagnosis, whatToLookAt, suggestedChanges } = judgementOf(verdict) ?? {};
  // Suggested changes are shown only if the verdict doesn't say what to look at.
  const lookAt = whatToLookAt ?? suggestedChanges;
  // The task carries a single verdict, which is labelled with the number of rounds: after 3 rounds
  // it appears as round 3, and the earlier ones aren't listed.
  return (
    <div className={styles.section} data-testid="human-review-panel">
      {(diagnosis || failReason) && (
        <Notice tone="warning" data-testid="diagnosis-block">
          <h4>
            {t(
              diagnosis ? "chat:missionControl.review.diagnosis" : "chat:missionControl.review.failureReason",
            )}
          </h4>
          <p>{diagnosis || failReason}</p>
        </Notice>
      )}
      {lookAt && (
        <Notice tone="blue" data-testid="look-at-block">
          <h4>{t("chat:missionControl.review.whatToLookAt")}</h4>
          <p>{lookAt}</p>
        </Notice>
      )}
      <TestMatrix task={task} />
      {rounds > 0 && (
        <Notice tone="grey" data-testid="revision-history">
          <h4>
            {t("chat:missionControl.review.revisionHistory")} (
            {t("chat:missionControl.review.rounds", { count: rounds })})
          </h4>
          {verdict && (
            <p>
              {t("chat:missionControl.review.roundLabel", { round: rounds })} <code>{verdict.type}</code> —{" "}
              {verdict.reason}
            </p>
          )}
        </Notice>
      )}
      <div>
        <ResolveInChatButton sessionId={sessionId} taskId={task.id} testId="human-review-resolve-cta" />
      </div>
    </div>
  );
}

const CELLS = {
  PASS: { tone: "success", label: "chat:missionControl.review.pass" },
  FAIL: { tone: "error", label: "chat:missionControl.review.fail" },
} as const;

/**
 * One row for each test and one column for each attempt. Cells are looked up by the attempt's
 * number, not its place in the list, so they match the heading above them.
 */
function TestMatrix({ task: { implAttemptDetails: attempts = [] } }: Pick<PanelProps, "task">) {
  const { t } = useTranslation();
  // Without any test rows, the heading is left out together with the table.
  const rows = buildTestMatrix(attempts);
  if (!rows.length) return null;
  return (
    <>
      <h4>
        {t("chat:missionControl.review.testMatrix")} (
        {t("chat:missionControl.review.attempts", { count: attempts.length })})
      </h4>
      <table className={styles.matrix} data-testid="test-matrix">
        <thead>
          <tr>
            <th>{t("chat:missionControl.review.testColumn")}</th>
            {attempts.map(({ attempt }) => (
              <th key={attempt}>#{attempt}</th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={row.name}>
              <th scope="row">{row.name}</th>
              {attempts.map(({ attempt }) => {
                // A test may have no status in an attempt. One that is missing from #1, fails in
                // #2 and passes in #3 reads "-", fail, pass, with the dash in grey.
                const status = statusIn(row, attempt);
                const cell = status && CELLS[status];
                return (
                  <td key={attempt} className={toned(cell?.tone ?? "grey")}>
                    {cell ? t(cell.label, { count: 1 }) : "-"}
                  </td>
                );
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </>
  );
}
