/*
 * Draws a plan as buttons placed at computed positions, above an SVG layer with a curve for each
 * dependency. The layout hook turns the task list into boxes, which are then looked up by task id,
 * so that edges and buttons use the same coordinates. Clicking a button only selects the task in
 * the store; what follows from the selection is decided outside the graph.
 */
import { memo } from "react";
import { type DagTask, isTerminalSuccessStatus } from "../../../contract";
import { useTranslation } from "../../i18n";
import { dagActions } from "../store/dagStore";
import { type DagSession, displayKey } from "../store/session";
import styles from "./DAGGraph.module.css";
import { NODE_HEIGHT, NODE_WIDTH } from "./graphSizes";
import type { GraphLayout } from "./layoutTaskGraph";
import { ATTEMPT_TONES, formatDagCost, lookOf, PHASE_CONFIG, taskTotalCost } from "./look";
import { Chip, Elapsed, ModelChip, toned, useSecondsLeft } from "./marks";
import { TaskListView } from "./TaskListView";
import { useGraphLayout } from "./useGraphLayout";

type Box = GraphLayout["boxes"][number];

const FLOWING = ["discovery_in_progress", "red_verification", "implementing", "green_evaluation"];

/** The plan as a graph from left to right. Arrows lead from a task to the tasks that depend on it. */
export function DAGGraph({ sessionId, session }: { sessionId: string; session: DagSession }) {
  const { isExecuting } = session;
  const tasks = [...session.tasks.values()];
  const layout = useGraphLayout(tasks);
  // The list needs no layout, so the plan stays usable when none can be computed.
  if (layout === "failed") return <TaskListView sessionId={sessionId} session={session} />;
  // Until there is a layout, the canvas has no size and the box list is empty, so neither edges
  // nor tasks are drawn.
  const { width = 0, height = 0, boxes = [] } = layout ?? {};
  // Boxes carry no task id here and are matched by position, so the layout must keep the order of
  // the tasks. A task without a box at its index gets undefined.
  const boxOf = new Map(tasks.map(({ id }, index) => [id, boxes.at(index)]));
  // An edge is active because of the task it leads to, and completed because of the task it comes
  // from. The active check goes first, since a flowing task usually has finished dependencies too.
  // In a plan that isn't executing, no edge is active.
  const stateOf = (from: string, to: DagTask) => {
    if (isExecuting && FLOWING.includes(displayKey(to))) return "active";
    return isTerminalSuccessStatus(session.tasks.get(from)?.status) ? "completed" : "waiting";
  };
  return (
    <div className={styles.view} data-testid="dag-graph">
      <div className={styles.canvas} style={{ width, height }}>
        <svg aria-hidden="true" className={styles.edges} width={width} height={height}>
          {tasks.flatMap((task) =>
            task.dependencies.map((id) => (
              <Edge
                key={`${id} ${task.id}`}
                from={boxOf.get(id)}
                to={boxOf.get(task.id)}
                state={stateOf(id, task)}
              />
            )),
          )}
        </svg>
        {tasks.map((task) => {
          const box = boxOf.get(task.id);
          return (
            box && (
              <TaskBox key={task.id} sessionId={sessionId} task={task} box={box} isExecuting={isExecuting} />
            )
          );
        })}
      </div>
    </div>
  );
}

function Edge({ from, to, state }: { from?: Box; to?: Box; state: string }) {
  // Also covers a dependency whose id is not among the plan's tasks.
  if (!from || !to) return null;
  const [sx, sy, tx, ty] = [
    from.left + NODE_WIDTH,
    from.top + NODE_HEIGHT / 2,
    to.left,
    to.top + NODE_HEIGHT / 2,
  ];
  // Both control points lie halfway across, each at the height of its own end, so the curve leaves
  // and arrives horizontally. With sx 200 and tx 260 the middle is 230. The line stops at 253 and
  // the arrowhead spans 251 to 260, which hides the line's end under the arrowhead.
  const middle = (sx + tx) / 2;
  return (
    <g className={styles.edge} data-state={state}>
      <path className={styles.line} d={`M${sx} ${sy}C${middle} ${sy} ${middle} ${ty} ${tx - 7} ${ty}`} />
      <path fill="currentColor" d={`M${tx} ${ty}l-9 -4.5v9z`} />
    </g>
  );
}

interface TaskBoxProps {
  sessionId: string;
  task: DagTask;
  box: Box;
  isExecuting: boolean;
}

/**
 * memo compares the props by identity, so a changed task has to arrive as a new object to be drawn
 * again.
 */
const TaskBox = memo(function TaskBox({ sessionId, task, box, isExecuting }: TaskBoxProps) {
  const { t } = useTranslation();
  const { tone, icon: Icon } = PHASE_CONFIG[displayKey(task)];
  const shown = lookOf(task, isExecuting);
  const secondsLeft = useSecondsLeft(task);
  const attempts = task.implAttemptDetails ?? [];
  // Undefined before the first attempt, in which case the model and the elapsed time are left out.
  const latest = attempts.at(-1);
  return (
    <button
      type="button"
      className={toned(tone, styles.node)}
      style={{ ...box, width: NODE_WIDTH, height: NODE_HEIGHT }}
      title={task.phase === "human_review" ? task.failReason : task.title}
      data-testid={`dag-node-${task.id}`}
      data-active={shown.isActive}
      onClick={() => dagActions.selectTask(sessionId, task.id)}
    >
      <span className={styles.head}>
        <Icon size={14} />
        <span className={styles.title}>{task.title}</span>
      </span>
      <span className={styles.facts}>
        <Chip tone={shown.tone}>
          {t(shown.label, { count: 1 })}
          {secondsLeft !== undefined && ` · ${secondsLeft}s`}
        </Chip>
        {latest && <ModelChip isShort attempt={latest} />}
      </span>
      <span className={styles.facts}>
        {formatDagCost(taskTotalCost(task))}
        {latest && <Elapsed attempt={latest} isActive={shown.isActive} />}
        <span className={styles.attempts}>
          {attempts.map(({ attempt, status }) => (
            <span key={attempt} className={toned(ATTEMPT_TONES[status], styles.attempt)} />
          ))}
        </span>
      </span>
    </button>
  );
});
