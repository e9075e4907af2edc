import type { DagFinding, DagPhase, DagStatus, DagTask, RevisionVerdict } from "../../../contract";

export type DagTasks = ReadonlyMap<string, DagTask>;

/** One plan, stored under the id of the chat that made it. */
export interface DagSession {
  /** in the plan's order, in which they are also started */
  tasks: DagTasks;
  counts: DagCounts;
  mainTaskSummary: string;
  worktreePath?: string;
  projectPath: string;
  /** increases when another plan replaces this one */
  planNumber: number;
  /** the plan was loaded from disk, so it starts only with a click */
  isRestored: boolean;
  /** another window runs the plan, and this one only shows it */
  runsElsewhere: boolean;
  isPlanPending: boolean;
  isExecuting: boolean;
  isAllComplete: boolean;
  /** stopped by the user or a restart; can be resumed */
  isInterrupted: boolean;
  /** the chat's tab was closed; can't be resumed */
  isCancelled: boolean;
  isDashboardOpen: boolean;
  selectedTaskId: string | null;
  /** the task that is being resolved in the chat */
  resolvingTaskId: string | null;
  /** increases with every request to resolve a task; the runner handles each value once */
  resolveNonce: number;
}

export const INITIAL_COUNTS = {
  ready: 0,
  running: 0,
  /** these two are parts of `running` */
  discovering: 0,
  implementing: 0,
  /** completed or skipped */
  settled: 0,
  completed: 0,
  skipped: 0,
  failed: 0,
  blocked: 0,
  paused: 0,
  needsReview: 0,
  total: 0,
};
export type DagCounts = typeof INITIAL_COUNTS;

const COUNTED_AS: Record<DagPhase | DagStatus, (keyof DagCounts)[]> = {
  pending: ["blocked"],
  blocked: ["blocked"],
  ready: ["ready"],
  in_progress: ["ready"],
  queued: ["ready"],
  discovery_in_progress: ["running", "discovering"],
  awaiting_generation_complete: ["running", "discovering"],
  red_verification: ["running", "discovering"],
  implementation_ready: ["ready"],
  implementing: ["running", "implementing"],
  green_evaluation: ["running", "implementing"],
  discovery_self_review: ["running"],
  revision_in_progress: ["running"],
  paused: ["paused"],
  human_review: ["needsReview"],
  completed: ["settled", "completed"],
  skipped: ["settled", "skipped"],
  failed: ["failed"],
  superseded: [],
};

export const displayKey = (task: DagTask): DagPhase | DagStatus => task.phase ?? task.status;

/** A plan limits how many of its tasks are in an active phase at once. */
export const isActivePhase = (phase: DagPhase | DagStatus): boolean => COUNTED_AS[phase].includes("running");

export function computeCounts(tasks: DagTasks): DagCounts {
  const counts = { ...INITIAL_COUNTS };
  for (const task of tasks.values()) {
    if (task.phase !== "superseded") counts.total++;
    for (const name of COUNTED_AS[displayKey(task)]) counts[name]++;
  }
  return counts;
}

export const MOST_AUTO_RETRIES = 1;

export const isRateLimitPaused = ({ phase, pauseInfo }: DagTask): boolean =>
  phase === "paused" && pauseInfo?.kind === "rate_limit";

export const isSelfHealingPause = (task: DagTask): boolean =>
  isRateLimitPaused(task) && (task.rateLimitAutoRetryCount ?? 0) < MOST_AUTO_RETRIES;

/** Whether the task was interrupted by a restart and the user hasn't resumed the plan yet. */
export const wasCutShort = (
  { isInterrupted, isRestored }: Pick<DagSession, "isInterrupted" | "isRestored">,
  task: DagTask,
): boolean => isInterrupted && isRestored && isActivePhase(displayKey(task));

/** Whether only a running plan can go on with the task or ask the user about it, and the plan is stopped. */
export const needsResume = (
  session: Pick<DagSession, "isExecuting" | "isInterrupted" | "isRestored">,
  task: DagTask,
): boolean => !session.isExecuting && (task.phase === "human_review" || wasCutShort(session, task));

/** Whether the task's agent waits for a permission in its own chat, which usually isn't visible. */
export const isAsking = (
  { isExecuting }: Pick<DagSession, "isExecuting">,
  { asksInChat }: DagTask,
): boolean => isExecuting && asksInChat !== undefined;

/** The tasks that need a decision by the user, in the plan's order. */
export function tasksNeedingInput(session: DagSession | undefined): DagTask[] {
  if (!session?.isExecuting && !session?.isInterrupted) return [];
  return [...session.tasks.values()].filter(
    (task) =>
      task.phase === "human_review" ||
      task.phase === "failed" ||
      isAsking(session, task) ||
      (task.phase === "paused" && !isSelfHealingPause(task)) ||
      wasCutShort(session, task),
  );
}

export const acceptFindings = (findings: readonly DagFinding[] = []): readonly DagFinding[] =>
  findings.map((finding) => ({ ...finding, isAccepted: true }));

export const formatDagCompletionSummary = ({ completed, skipped, total, failed }: DagCounts): string =>
  `DAG execution finished: ${completed}/${total} tasks completed${skipped ? `, ${skipped} skipped (done already or not wanted)` : ""}${failed ? `, ${failed} failed` : ""}. Review the results and continue.`;

/** The explanation for the user, if the verdict leaves the decision to them. */
export function judgementOf(verdict: RevisionVerdict | undefined) {
  if (verdict?.type === "escalate_to_human")
    return { diagnosis: verdict.diagnosis, whatToLookAt: verdict.whatHumanShouldLookAt };
  if (verdict?.type === "plan_issue")
    return { diagnosis: verdict.issue, suggestedChanges: verdict.suggestedChanges };
  return undefined;
}
