/*
 * Draws the dock's lists of background tasks and agents. Both panels take out the list and panel
 * ids and pass their other props to the rows, whose status text and stop button work from the
 * shared `stoppingIds`, `now` and `onStop`. Agent rows add a button to locate the agent's call,
 * its cost and tool count, and a way to open its own chat in a tab. No timer runs here: elapsed
 * times move only when the caller passes a new `now`.
 */
import type { BackgroundTask } from "../../../contract";
import { useTabActions } from "../../chat";
import { useTranslation } from "../../i18n";
import { ExternalLinkIcon, IconButton, Spinner, StopIcon } from "../../kit";
import { formatCost, formatDuration, locateSubagentCall } from "../../transcript";
import styles from "./Dock.module.css";
import { DockPanel } from "./DockPanel";

interface TaskPanelProps {
  tasks: readonly BackgroundTask[];
  stoppingIds: ReadonlySet<string>;
  /** milliseconds */
  now: number;
  onStop(taskId: string): void;
  panelId: string;
  labelledBy: string;
}

export const DockTasksPanel = ({ tasks, panelId, labelledBy, ...props }: TaskPanelProps) => (
  <DockPanel id={panelId} labelledBy={labelledBy}>
    {tasks.map((task) => (
      <li key={task.id} className={styles.row}>
        <Spinner size={10} />
        <code className={styles.text} title={task.name}>
          {task.name}
        </code>
        <TaskStatus task={task} {...props} />
        <DockStopButton task={task} {...props} />
      </li>
    ))}
  </DockPanel>
);

export const DockAgentsPanel = ({ tasks, panelId, labelledBy, ...props }: TaskPanelProps) => (
  <DockPanel id={panelId} labelledBy={labelledBy}>
    {tasks.map((agent) => (
      <DockAgentRow key={agent.id} task={agent} {...props} />
    ))}
  </DockPanel>
);

interface RowProps extends Pick<TaskPanelProps, "stoppingIds" | "now" | "onStop"> {
  task: BackgroundTask;
}

function DockAgentRow({ task, ...props }: RowProps) {
  const { t } = useTranslation();
  const { promoteToTab } = useTabActions();
  // A task may lack a name; the empty default gives the title and `promoteToTab` a string in any
  // case.
  const { id: taskId, name = "", sessionId: parentSessionId } = task;
  // The cast checks nothing at run time, so the fields are optional and tested before use. A cost
  // or tool count of 0 is left out like a missing one: with cost 0 and 3 tool uses, the line
  // starts at the tool count.
  const { currentActivity, childSessionId, cost, toolUseCount } = task as AgentDetails;
  const title = t("chat:dock.locateAgent", { name });
  return (
    <li className={styles.row}>
      <Spinner size={10} />
      <button
        type="button"
        className={`${styles.text} ${styles.locate}`}
        aria-label={title}
        title={title}
        onClick={() => locateSubagentCall(taskId)}
      >
        {name} {currentActivity && <span className={styles.meta}>{currentActivity}</span>}
      </button>
      <span className={styles.meta}>
        {cost ? `${formatCost(cost)} · ` : ""}
        {toolUseCount ? `${t("chat:dock.toolCount", { count: toolUseCount })} · ` : ""}
        <TaskStatus task={task} {...props} />
      </span>
      {childSessionId && (
        <IconButton
          icon={ExternalLinkIcon}
          iconSize={14}
          label={t("chat:subagent.openInTab")}
          tooltip={{ direction: "top" }}
          onClick={() => promoteToTab({ taskId, sessionId: childSessionId, name, parentSessionId })}
        />
      )}
      <DockStopButton task={task} {...props} />
    </li>
  );
}

/** The host's data on an agent, in addition to its task. */
interface AgentDetails {
  currentActivity?: string;
  /** the agent's own chat */
  childSessionId?: string;
  /** dollars */
  cost?: number;
  toolUseCount?: number;
}

/**
 * Stopping outranks queued, and queued outranks the elapsed time. A running task created at 5,000
 * and seen at `now` 65,000 passes 60,000 milliseconds to `formatDuration`. The time counts from
 * creation, not from the start of the run.
 */
function TaskStatus({ task, stoppingIds, now }: RowProps) {
  const { t } = useTranslation();
  const status = () => {
    if (stoppingIds.has(task.id)) return t("chat:backgroundTasks.statusStopping");
    if (task.status === "queued") return t("chat:backgroundTasks.statusQueued");
    return formatDuration(now - task.createdAt);
  };
  return <span className={styles.meta}>{status()}</span>;
}

/**
 * The button stays disabled as long as the id is in `stoppingIds`, which keeps further clicks from
 * asking again.
 */
function DockStopButton({ task: { id, name = "" }, stoppingIds, onStop }: RowProps) {
  const { t } = useTranslation();
  return (
    <IconButton
      icon={StopIcon}
      iconSize={14}
      className={styles.danger}
      label={t("chat:backgroundTasks.stopAria", { name })}
      tooltip={{ direction: "top" }}
      disabled={stoppingIds.has(id)}
      onClick={() => onStop(id)}
    />
  );
}
