/*
 * Shows a plan's tasks as an indented tree whose rows open to TaskDetail. The list, not the row,
 * keeps the ids of the open rows, so a selection made elsewhere can open one. Such a selection
 * arrives through the session, is used once and is then cleared. Rows are memoized and report
 * clicks through one stable callback.
 */
import { memo, useCallback, useEffect, useRef, useState } from "react";
import type { DagTask } from "../../../contract";
import { useTranslation } from "../../i18n";
import { ChevronDownIcon, ChevronRightIcon } from "../../kit";
import { dagActions } from "../store/dagStore";
import { type DagSession, MOST_AUTO_RETRIES } from "../store/session";
import { orderTaskTree } from "../store/taskTree";
import { formatDagCost, lookOf, taskTotalCost } from "./look";
import {
  Bar,
  Chip,
  Dots,
  Elapsed,
  ModelChip,
  Notice,
  ResolveInChatButton,
  TestChip,
  toned,
  useSecondsLeft,
} from "./marks";
import { TaskDetail } from "./TaskDetail";
import styles from "./TaskList.module.css";

export function TaskListView({ sessionId, session }: { sessionId: string; session: DagSession }) {
  const { tasks, selectedTaskId, isExecuting } = session;
  const [expanded, setExpanded] = useState<readonly string[]>([]);
  const list = useRef<HTMLUListElement>(null);
  // The updater form reads the current ids, so the callback needs no dependencies and keeps its
  // identity. Otherwise each toggle would render all rows again in spite of `memo`.
  const toggle = useCallback(
    (id: string) =>
      setExpanded((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id])),
    [],
  );

  // Treats the selection as a single request: it closes the other rows, opens this one and clears
  // the selection, so that the same task can be chosen again. Clearing runs the effect once more,
  // so a cleanup that cancelled the frame below could stop the scrolling.
  useEffect(() => {
    if (!selectedTaskId) return;
    setExpanded([selectedTaskId]);
    dagActions.selectTask(sessionId, null);
    // Waiting for a frame gives React time to draw the opened row, so that the scroll works with
    // its new height.
    requestAnimationFrame(() => {
      const row = list.current?.querySelector(`[data-testid="task-row-${selectedTaskId}"]`);
      // The first button is the row's header. `preventScroll` keeps the browser from jumping there
      // before the smooth scroll.
      row?.querySelector("button")?.focus({ preventScroll: true });
      row?.scrollIntoView({ behavior: "smooth", block: "start" });
    });
  }, [sessionId, selectedTaskId]);

  // A negative slice keeps the guides nearest to the task: of 12, the first 3 are dropped, while 9
  // or fewer all stay. The elbow comes on top of them, so a deep row has up to ten columns.
  return (
    <ul ref={list} className={styles.list} data-testid="task-list-view">
      {orderTaskTree(tasks).map(({ task, depth, isLast, guides }) => (
        <li key={task.id} className={styles.row} data-testid={`task-row-${task.id}`}>
          {guides.slice(-MOST_GUIDES).map((goesOn, level) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a row never change places
            <span key={level} className={styles.guide} data-line={goesOn || undefined} />
          ))}
          {depth > 0 && <span className={styles.guide} data-elbow data-line={isLast ? "last" : true} />}
          <TaskListRow
            sessionId={sessionId}
            task={task}
            isExecuting={isExecuting}
            isExpanded={expanded.includes(task.id)}
            onToggle={toggle}
          />
        </li>
      ))}
    </ul>
  );
}

/** Deeper rows aren't indented further, or a long chain would leave them no room. */
const MOST_GUIDES = 9;

interface RowProps {
  sessionId: string;
  task: DagTask;
  isExecuting: boolean;
  isExpanded: boolean;
  onToggle(taskId: string): void;
}

/**
 * `memo` compares props by identity, so a changed task must arrive as a new object or its row
 * stays stale. Countdowns still tick, as they come from hooks inside the row.
 */
const TaskListRow = memo(function TaskListRow({
  sessionId,
  task,
  isExecuting,
  isExpanded,
  onToggle,
}: RowProps) {
  const { t } = useTranslation();
  // Looks without a percentage, such as that of `in_progress`, give an active row a bar at 0.
  const { tone, icon: Icon, label, percent = 0, isActive } = lookOf(task, isExecuting);
  const Chevron = isExpanded ? ChevronDownIcon : ChevronRightIcon;
  const secondsLeft = useSecondsLeft(task);
  const latest = task.implAttemptDetails?.at(-1);
  const cost = formatDagCost(taskTotalCost(task));
  // The detail lies outside the header button because it has buttons of its own. The review
  // callout is for closed rows; an open one shows HumanReviewPanel, which has the same button.
  return (
    <div className={toned(tone, styles.task)}>
      <button
        type="button"
        className={styles.header}
        aria-expanded={isExpanded}
        data-testid={`task-row-header-${task.id}`}
        onClick={() => onToggle(task.id)}
      >
        <span className={styles.line}>
          <Icon size={14} className={styles.icon} />
          <span className={styles.title} title={task.title}>
            {task.title}
          </span>
          <Chip tone={tone}>
            <span>
              {t(label, { count: 1 })}
              {isActive && <Dots />}
            </span>
          </Chip>
          <Chevron size={14} />
        </span>
        <span className={styles.facts}>
          {secondsLeft !== undefined && (
            <Chip tone="warning" data-testid="rate-limit-row-chip">
              {t("chat:missionControl.paused.rowChip", {
                seconds: secondsLeft,
                count: task.rateLimitAutoRetryCount ?? 0,
                max: MOST_AUTO_RETRIES,
              })}
            </Chip>
          )}
          {latest && <ModelChip attempt={latest} />}
          {cost && <span>{cost}</span>}
          {task.orchestratorTestResult && <TestChip result={task.orchestratorTestResult} />}
          {latest && <Elapsed attempt={latest} isActive={isActive} />}
        </span>
      </button>
      {isActive && <Bar percent={percent} label={task.title} isActive />}
      {isExpanded && <TaskDetail sessionId={sessionId} task={task} isExecuting={isExecuting} />}
      {!isExpanded && task.phase === "human_review" && (
        <div className={styles.section}>
          <Notice tone="warning" data-testid={`needs-you-callout-${task.id}`}>
            <p>{task.failReason}</p>
            <ResolveInChatButton sessionId={sessionId} taskId={task.id} />
          </Notice>
        </div>
      )}
    </div>
  );
});
