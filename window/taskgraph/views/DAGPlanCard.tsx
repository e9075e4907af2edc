/*
 * Shows a plan inside its chat and passes the user's decisions on to the store. The session from
 * the store picks the form: nothing without a session, a completion summary once everything is
 * done, and otherwise a card that can be collapsed. The card lists the full tasks while the plan
 * awaits approval, and later shows progress and the tasks that wait for the user. Only the
 * collapsed state is kept here; approving, stopping and resuming go through PlanButtons.
 */
import { useEffect, useState } from "react";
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
  ReadingArea,
  WarningIcon,
} from "../../kit";
import { useHasQuestion } from "../../transcript";
import { dagActions, useDAGForSession } from "../store/dagStore";
import {
  type DagSession,
  isAsking,
  judgementOf,
  needsResume,
  tasksNeedingInput,
  wasCutShort,
} from "../store/session";
import styles from "./DAGPlanCard.module.css";
import { PHASE_CONFIG } from "./look";
import { Chip, Progress } from "./marks";
import { PlanButtons } from "./PlanButtons";
import { PlanTests } from "./PlanTests";
import { UnfinishedChanges } from "./UnfinishedChanges";
import { useOpenChild } from "./useOpenChild";

interface PlanProps {
  sessionId: string;
  session: DagSession;
}

/** The plan's card at the end of its chat, where the user approves, stops and resumes it. */
export function DAGPlanCard({ sessionId }: { sessionId: string }) {
  const { t } = useTranslation();
  const session = useDAGForSession(sessionId);
  // Local to the mounted card, so a card mounted anew starts expanded.
  const [isCollapsed, setCollapsed] = useState(false);
  const hasQuestion = useHasQuestion(sessionId);
  // The card collapses while a question is open, because a small window has no room for both.
  useEffect(() => {
    if (!hasQuestion) return;
    // Filled by the state updater below and read only in the cleanup, which runs after the
    // updater. This way the effect needn't depend on isCollapsed, which would make it run again on
    // each toggle.
    let wasCollapsed = false;
    setCollapsed((before) => {
      wasCollapsed = before;
      return true;
    });
    // Brings back the state from before the question, even if the user toggled the card in the
    // meantime. A card that was expanded opens again, and one that was already collapsed stays so.
    return () => setCollapsed(wasCollapsed);
  }, [hasQuestion]);
  // The early returns must stay below the hooks, because React needs the same hooks in the same
  // order on each render.
  if (!session) return null;
  if (session.isAllComplete) return <DAGCompletionSummary sessionId={sessionId} session={session} />;
  const { isPlanPending, isExecuting, isCancelled, counts } = session;
  const waiting = tasksNeedingInput(session);
  // Progress and buttons are built once and placed either in the title row of a collapsed card or
  // in the body of an expanded one. A plan that awaits approval has no progress yet, so the value
  // is false and renders nothing.
  const progress = !isPlanPending && <Progress counts={counts} isActive={isExecuting} />;
  // Approval is offered only while the card is expanded, because that is when the task
  // descriptions are on screen. Collapsing a pending plan therefore removes the execute button but
  // keeps the one for mission control.
  const buttons = (
    <PlanButtons sessionId={sessionId} session={session} canApprove={isPlanPending && !isCollapsed}>
      <Button
        data-testid="dag-review-dashboard"
        data-allows="nothing"
        onClick={() => dagActions.setDashboardOpen(sessionId, true)}
      >
        {t("chat:missionControl.title")}
        <ExternalLinkIcon size={13} />
      </Button>
    </PlanButtons>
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
          {session.runsElsewhere && <p className={styles.note}>{t("chat:missionControl.runsElsewhere")}</p>}
          <UnfinishedChanges session={session} />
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

/**
 * One line of facts about the plan. The total is always there; each other part is false when it
 * doesn't apply and is dropped before joining, so no stray separators appear.
 */
function Summary({ session: { tasks, counts, isInterrupted, isCancelled } }: Pick<PlanProps, "session">) {
  const { t } = useTranslation();
  const { total, completed, skipped, failed, running } = counts;
  // Tasks without dependencies can start independently of each other, so their number is given as
  // the number of parallel branches. Superseded tasks don't count, and a single root isn't worth a
  // mention.
  const roots = [...tasks.values()].filter(
    ({ dependencies, phase }) => !dependencies.length && phase !== "superseded",
  ).length;
  // In an interrupted plan, tasks still counted as running have stopped too, so they are added to
  // the failed ones. With 5 tasks, 2 completed, 1 failed and 1 running, the line reports 5 tasks,
  // 2 completed and 2 interrupted.
  const interrupted = failed + running;
  const parts = [
    `${total} ${t("chat:missionControl.tasksSuffix", { count: total })}`,
    skipped > 0 && t("chat:dagCompletionSummary.skippedCount", { count: skipped }),
    roots > 1 && `${roots} ${t("chat:missionControl.parallelBranches")}`,
    isInterrupted && `${completed} ${t("chat:missionControl.completedSuffix", { count: completed })}`,
    isInterrupted &&
      interrupted > 0 &&
      `${interrupted} ${t("chat:missionControl.interruptedSuffix", { count: interrupted })}`,
    isCancelled && t("chat:missionControl.cancelledSummary", { completed, count: completed }),
  ];
  return <p className={styles.note}>{parts.filter(Boolean).join(" · ")}</p>;
}

/** The full instructions for the plan's agents: approving the plan approves all of them. */
function Tasks({ tasks }: { tasks: DagTask[] }) {
  const { t } = useTranslation();
  return (
    <ReadingArea className={styles.tasks} data-testid="dag-plan-tasks">
      <ol>
        {tasks.map(({ id, title, description, status }) =>
          status === "skipped" ? (
            <li key={id}>
              <s>{title}</s> <Chip tone="grey">{t(PHASE_CONFIG.skipped.label)}</Chip>
            </li>
          ) : (
            <li key={id}>
              <strong>{title}</strong>
              <p>{description}</p>
            </li>
          ),
        )}
      </ol>
    </ReadingArea>
  );
}

/**
 * Lists the waiting tasks, each with a reason. A task that can go on only after the plan is
 * resumed gets no resolve button, and its reason can end with a hint to resume first.
 */
function DAGNeedsInputSection({ sessionId, session, tasks }: PlanProps & { tasks: DagTask[] }) {
  const { t } = useTranslation();
  const openChild = useOpenChild(sessionId);
  // A permission is given in the agent's own chat, and a review takes place in the plan's chat. Everything else is
  // decided in mission control.
  const resolve = (task: DagTask) => {
    // The question in the agent's chat is checked before the phase, so a task that is asking leads
    // to that chat even when its phase is human_review. Without a chat id the choice falls through
    // to the other two ways.
    const { id, phase, title, asksInChat: chatId } = task;
    if (chatId && isAsking(session, task)) openChild({ chatId, title });
    else if (phase === "human_review") dagActions.resolveTaskInChat(sessionId, id);
    else dagActions.reviewTask(sessionId, id);
  };
  // The first matching cause wins: an open permission request, then an interruption. Otherwise the
  // texts that exist are joined with spaces.
  const reasonOf = (task: DagTask) => {
    if (isAsking(session, task)) return t("chat:subagent.permission.required");
    if (wasCutShort(session, task)) return t("chat:missionControl.needsAttention.interrupted");
    const question = judgementOf(task.revisionVerdict)?.whatToLookAt;
    const hint = needsResume(session, task) && t("chat:missionControl.needsAttention.resumeFirst");
    // The pause message takes precedence over the fail reason. If a task has no message but a fail
    // reason and needs a resume, the result is the fail reason, the question if there is one, and
    // then the hint.
    return [task.pauseInfo?.message ?? task.failReason, question, hint].filter(Boolean).join(" ");
  };
  return (
    <div className={styles.needs} data-testid="dag-needs-input-card">
      <h3>
        <WarningIcon size={13} />
        {t("chat:missionControl.needsAttention.inputHeader")} ({tasks.length})
      </h3>
      {tasks.map((task) => (
        <div key={task.id} className={styles.item} data-testid={`dag-needs-input-${task.id}`}>
          <p>
            {task.phase === "paused" && t("chat:missionControl.needsAttention.pausedPrefix")}
            {t("chat:missionControl.needsAttention.taskTitle", { title: task.title })}{" "}
            <span>— {reasonOf(task)}</span>
          </p>
          {!needsResume(session, task) && (
            <Button data-testid={`dag-resolve-in-chat-${task.id}`} onClick={() => resolve(task)}>
              {t("chat:missionControl.needsAttention.resolve")}
              <ArrowRightIcon size={13} />
            </Button>
          )}
        </div>
      ))}
    </div>
  );
}

/**
 * Stands in for the card once the session is complete. Complete doesn't mean that each task
 * succeeded, so skipped and failed tasks get chips of their own next to the completed count.
 */
function DAGCompletionSummary({ sessionId, session }: PlanProps) {
  const { t } = useTranslation();
  const { completed, skipped, total, failed } = session.counts;
  return (
    <section className={styles.card} data-testid="dag-completion-summary">
      <div className={styles.row}>
        <h2 className={`${styles.title} ${styles.done}`}>
          <CheckIcon size={15} />
          {t("chat:dagCompletionSummary.planCompleted", { completed, total })}
        </h2>
        {skipped > 0 && (
          <Chip tone="grey">{t("chat:dagCompletionSummary.skippedCount", { count: skipped })}</Chip>
        )}
        {failed > 0 && (
          <Chip tone="error">{t("chat:dagCompletionSummary.failedCount", { count: failed })}</Chip>
        )}
        <Button onClick={() => dagActions.setDashboardOpen(sessionId, true)}>
          {t("chat:missionControl.title")}
          <ExternalLinkIcon size={13} />
        </Button>
      </div>
      <UnfinishedChanges session={session} />
      <PlanTests session={session} />
    </section>
  );
}
