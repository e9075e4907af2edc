import type { ComponentProps, ReactNode } from "react";
import type { DagTask, DagTestResult, ImplementationAttempt } from "../../../contract";
import { useChatStore } from "../../chat";
import { useTranslation } from "../../i18n";
import { ArrowRightIcon, Badge, Button, ClockIcon, FlaskIcon, ProgressBar, useNow } from "../../kit";
import { dagActions, useDAGStore } from "../store/dagStore";
import { type DagCounts, isRateLimitPaused } from "../store/session";
import { formatAttemptElapsed, type Tone, tierTone } from "./look";
import styles from "./marks.module.css";

/** Small components that the views of a plan share. */

/**
 * Classes for an element with a tone. Inside it, `--tone` is the colour for lines and fills, `--ink` the one for text.
 */
export const toned = (tone: Tone, ...more: string[]): string =>
  [styles.toned, styles[tone], ...more].join(" ");

export const Chip = ({ tone, ...props }: { tone: Tone } & ComponentProps<"span">) => (
  <Badge className={toned(tone, styles.chip)} {...props} />
);

export const Dots = () => <span aria-hidden className={styles.dots} />;

export function ModelChip({ attempt, isShort }: { attempt: ImplementationAttempt; isShort?: boolean }) {
  const { modelPreset, modelTier } = attempt;
  const { model, name, displayName = name } = modelPreset;
  return (
    <Badge className={toned(tierTone(modelTier), styles.chip, styles.model)} title={displayName}>
      {isShort ? model : displayName}
    </Badge>
  );
}

export const TestChip = ({ result, suffix }: { result: DagTestResult; suffix?: string }) => (
  <Chip tone={result.allPassed ? "success" : "error"}>
    <FlaskIcon size={11} />
    {result.passed}/{result.total} {suffix}
  </Chip>
);

export function Elapsed({ attempt, isActive }: { attempt: ImplementationAttempt; isActive: boolean }) {
  const isRunning = attempt.completedAt === null;
  const now = useNow(isRunning && isActive ? 1000 : null);
  // It isn't known how long an interrupted attempt had run.
  if (isRunning && !isActive) return null;
  return (
    <span className={styles.elapsed}>
      <ClockIcon size={11} />
      {formatAttemptElapsed(attempt, now)}
    </span>
  );
}

/** Seconds until a task is tried again after a rate limit; undefined if that time isn't known. */
export function useSecondsLeft(task: DagTask): number | undefined {
  const { details, autoRetryAt } = (isRateLimitPaused(task) && task.pauseInfo) || {};
  const live = useChatStore(
    (state) => state._stateBySession.get(details?.childSessionId ?? "")?.rateLimitWait?.remaining,
  );
  const now = useNow(autoRetryAt ? 1000 : null);
  return live ?? (autoRetryAt && Math.max(0, Math.ceil((autoRetryAt - now) / 1000)));
}

export function Progress({ counts, isActive }: { counts: DagCounts; isActive: boolean }) {
  const { t } = useTranslation();
  const percent = counts.total ? Math.round((100 * counts.settled) / counts.total) : 0;
  return (
    <div className={styles.progress} data-testid="dag-progress" data-active={isActive}>
      <Bar
        percent={percent}
        // A plan that only waits for the user shouldn't look busy.
        isActive={isActive && counts.running + counts.ready > 0}
        hasFailed={counts.failed > 0}
        label={t("chat:missionControl.executionPlan")}
      />
      {percent}%
    </div>
  );
}

interface BarProps {
  percent: number;
  label: string;
  isActive: boolean;
  hasFailed?: boolean;
}

export const Bar = ({ percent, label, isActive, hasFailed }: BarProps) => (
  <ProgressBar
    label={label}
    percent={percent}
    sweep={isActive ? "track" : undefined}
    className={`${styles.bar} ${hasFailed ? styles.failed : ""}`}
  />
);

/** Wraps buttons that decide about a task, and hides them if another window runs the plan. */
export const Decisions = ({ sessionId, children }: { sessionId: string; children: ReactNode }) =>
  useDAGStore(({ sessions }) => sessions.get(sessionId)?.runsElsewhere) ? null : children;

export function ResolveInChatButton({
  sessionId,
  taskId,
  testId,
}: {
  sessionId: string;
  taskId?: string;
  testId?: string;
}) {
  const { t } = useTranslation();
  const isExecuting = useDAGStore(({ sessions }) => sessions.get(sessionId)?.isExecuting);
  return (
    <Decisions sessionId={sessionId}>
      {isExecuting ? (
        <Button data-testid={testId} onClick={() => dagActions.resolveTaskInChat(sessionId, taskId)}>
          {t("chat:missionControl.needsAttention.resolveInChat")}
          <ArrowRightIcon size={13} />
        </Button>
      ) : (
        <span className={styles.hint}>{t("chat:missionControl.needsAttention.resumeFirst")}</span>
      )}
    </Decisions>
  );
}

export const Notice = ({ tone, ...props }: { tone: Tone } & ComponentProps<"div">) => (
  <div className={toned(tone, styles.notice)} {...props} />
);

export const Output = ({ children }: { children: string }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard can only scroll it while it has the focus
  <pre tabIndex={0} className={styles.output}>
    {children}
  </pre>
);
