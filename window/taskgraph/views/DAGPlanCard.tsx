import { useRef, useState } from "react";
import type { DagTask } from "../../../contract";
import { useTranslation } from "../../i18n";
import {
  ArrowRightIcon,
  Button,
  CheckIcon,
  ChevronDownIcon,
  ChevronRightIcon,
  ExternalLinkIcon,
  IconButton,
  PlanIcon,
  PlayIcon,
  passFocusOn,
  ReadingArea,
  StopIcon,
  WarningIcon,
} from "../../kit";
import { dagActions, useDAGForSession } from "../store/dagStore";
import { type DagSession, isSelfHealingPause } from "../store/session";
import styles from "./DAGPlanCard.module.css";
import { Chip, Progress } from "./marks";

interface PlanProps {
  sessionId: string;
  session: DagSession;
}

/** A plan at the end of the chat that made it: where it's approved, stopped and resumed. */
export function DAGPlanCard({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const session = useDAGForSession(sessionId);
  const [isCollapsed, setCollapsed] = useState(false);
  if (!session) return null;
  if (session.isAllComplete) return <DAGCompletionSummary sessionId={sessionId} session={session} />;
  const { isPlanPending, isExecuting, isCancelled, counts } = session;
  const waiting = isCancelled ? [] : [...session.tasks.values()].filter(needsInput);
  const progress = !isPlanPending && <Progress counts={counts} isActive={isExecuting} />;
  const buttons = (
    <Buttons sessionId={sessionId} session={session} canApprove={isPlanPending && !isCollapsed} />
  );
  return (
    <section
      className={styles.card}
      data-testid="dag-plan-card"
      data-needs-input={waiting.length > 0}
      data-cancelled={isCancelled}
    >
      <div className={styles.row}>
        <h2 className={styles.title}>
          <PlanIcon size={15} />
          {t(
            isCancelled ? "chat:missionControl.executionPlanCancelled" : "chat:missionControl.executionPlan",
          )}
        </h2>
        {isCollapsed && progress}
        {isCollapsed && buttons}
        {isCollapsed && waiting.length > 0 && (
          <Chip tone="warning" data-testid="dag-plan-collapsed-status">
            <WarningIcon size={11} />
            {t("chat:missionControl.needsAttention.tag")}
          </Chip>
        )}
        <IconButton
          icon={isCollapsed ? ChevronRightIcon : ChevronDownIcon}
          label={t(isCollapsed ? "chat:missionControl.expandPlan" : "chat:missionControl.collapsePlan")}
          data-testid="dag-plan-collapse-toggle"
          onClick={() => setCollapsed(!isCollapsed)}
        />
      </div>
      {!isCollapsed && (
        <div className={styles.body} data-asks={isPlanPending || undefined}>
          <Summary session={session} />
          {isPlanPending && <Tasks tasks={[...session.tasks.values()]} />}
          {isPlanPending && <p className={styles.note}>{t("chat:missionControl.rightsNote")}</p>}
          {progress}
          <div className={styles.row}>{buttons}</div>
          {waiting.length > 0 && (
            <DAGNeedsInputSection sessionId={sessionId} session={session} tasks={waiting} />
          )}
        </div>
      )}
    </section>
  );
}

const needsInput = (task: DagTask): boolean =>
  task.phase === "human_review" || (task.phase === "paused" && !isSelfHealingPause(task));

function Summary({ session: { tasks, counts, isInterrupted, isCancelled } }: Pick<PlanProps, "session">) {
  const { t } = useTranslation();
  const { total, completed, failed, running } = counts;
  const roots = [...tasks.values()].filter(
    ({ dependencies, phase }) => !dependencies.length && phase !== "superseded",
  ).length;
  const interrupted = failed + running;
  const parts = [
    `${total} ${t("chat:missionControl.tasksSuffix", { count: total })}`,
    roots > 1 && `${roots} ${t("chat:missionControl.parallelBranches")}`,
    isInterrupted && `${completed} ${t("chat:missionControl.completedSuffix", { count: completed })}`,
    isInterrupted && `${interrupted} ${t("chat:missionControl.interruptedSuffix", { count: interrupted })}`,
    isCancelled && t("chat:missionControl.cancelledSummary", { completed, count: completed }),
  ];
  return <p className={styles.note}>{parts.filter(Boolean).join(" · ")}</p>;
}

/** What the plan's agents will be told: approving it is a yes to all of this. */
const Tasks = ({ tasks }: { tasks: DagTask[] }) => (
  <ReadingArea className={styles.tasks} data-testid="dag-plan-tasks">
    <ol>
      {tasks.map(({ id, title, description }) => (
        <li key={id}>
          <strong>{title}</strong>
          <p>{description}</p>
        </li>
      ))}
    </ol>
  </ReadingArea>
);

interface ButtonsProps extends PlanProps {
  /** the user sees what the plan would do */
  canApprove: boolean;
}

function Buttons({ sessionId, session: { isInterrupted, isExecuting }, canApprove }: ButtonsProps) {
  const { t } = useTranslation();
  const group = useRef<HTMLSpanElement>(null);
  // Resume takes the place of Stop, which stands last.
  const keepFocus = () =>
    passFocusOn(group.current, () =>
      ["[data-testid=resume-dag]", "button:last-child"]
        .map((one) => group.current?.querySelector<HTMLElement>(one))
        .find((button) => button),
    );
  return (
    <span ref={group} className={styles.buttons} onClickCapture={keepFocus}>
      {canApprove && (
        <Button
          variant="primary"
          data-testid="execute-plan"
          onClick={() => dagActions.approvePlan(sessionId)}
        >
          <PlayIcon size={13} />
          {t("chat:missionControl.executePlan")}
        </Button>
      )}
      {isInterrupted && (
        <Button variant="primary" data-testid="resume-dag" onClick={() => dagActions.resumePlan(sessionId)}>
          <PlayIcon size={13} />
          {t("chat:missionControl.resumeExecution")}
        </Button>
      )}
      <Button
        data-testid="dag-review-dashboard"
        data-allows="nothing"
        onClick={() => dagActions.setDashboardOpen(sessionId, true)}
      >
        {t("chat:missionControl.title")}
        <ExternalLinkIcon size={13} />
      </Button>
      {isExecuting && (
        <Button data-testid="stop-dag" onClick={() => dagActions.stopDAG(sessionId)}>
          <StopIcon size={12} />
          {t("chat:missionControl.stop")}
        </Button>
      )}
    </span>
  );
}

function DAGNeedsInputSection({ sessionId, session, tasks }: PlanProps & { tasks: DagTask[] }) {
  const { t } = useTranslation();
  // The chat can resolve only a review, and only while the plan runs; all else is shown in its row.
  const resolve = ({ id, phase }: DagTask) =>
    phase === "human_review" && session.isExecuting
      ? dagActions.resolveTaskInChat(sessionId, id)
      : dagActions.reviewTask(sessionId, id);
  return (
    <div className={styles.needs} data-testid="dag-needs-input-card">
      <h3>
        <WarningIcon size={13} />
        {t("chat:missionControl.needsAttention.inputHeader")}
      </h3>
      {tasks.map((task) => (
        <div key={task.id} className={styles.item} data-testid={`dag-needs-input-${task.id}`}>
          <p>
            {task.phase === "paused" && t("chat:missionControl.needsAttention.pausedPrefix")}"{task.title}"{" "}
            <span>— {task.pauseInfo?.message ?? task.failReason}</span>
          </p>
          <Button data-testid={`dag-resolve-in-chat-${task.id}`} onClick={() => resolve(task)}>
            {t("chat:missionControl.needsAttention.resolve")}
            <ArrowRightIcon size={13} />
          </Button>
        </div>
      ))}
    </div>
  );
}

function DAGCompletionSummary({ sessionId, session: { counts } }: PlanProps) {
  const { t } = useTranslation();
  const { completed, total, failed } = counts;
  return (
    <section className={styles.card} data-testid="dag-completion-summary">
      <div className={styles.row}>
        <h2 className={`${styles.title} ${styles.done}`}>
          <CheckIcon size={15} />
          {t("chat:dagCompletionSummary.planCompleted", { completed, total })}
        </h2>
        {failed > 0 && (
          <Chip tone="error">{t("chat:dagCompletionSummary.failedCount", { count: failed })}</Chip>
        )}
        <Button onClick={() => dagActions.setDashboardOpen(sessionId, true)}>
          {t("chat:dag.summary.viewTimeline")}
          <ExternalLinkIcon size={13} />
        </Button>
      </div>
    </section>
  );
}
