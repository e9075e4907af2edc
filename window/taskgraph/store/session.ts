import type { DagFinding, DagPhase, DagStatus, DagTask, RevisionVerdict } from "../../../contract";

export type DagTasks = ReadonlyMap<string, DagTask>;

/** One plan, kept under the id of the chat that made it. */
export interface DagSession {
  /** in the plan's order, which settles every tie */
  tasks: DagTasks;
  counts: DagCounts;
  mainTaskSummary: string;
  worktreePath?: string;
  projectPath: string;
  /** rises when another plan takes this one's place */
  planNumber: number;
  /** it was read from disk, so it starts only with a click */
  isRestored: boolean;
  /** another window runs it, and this one only shows its record */
  runsElsewhere: boolean;
  isPlanPending: boolean;
  isExecuting: boolean;
  isAllComplete: boolean;
  /** stopped by the user or a restart; it can be resumed */
  isInterrupted: boolean;
  /** its tab was closed; it can't be resumed */
  isCancelled: boolean;
  isDashboardOpen: boolean;
  selectedTaskId: string | null;
  /** the task whose review goes on in the chat */
  resolvingTaskId: string | null;
  /** rises with every request for that; the runner serves each value once */
  resolveNonce: number;
}

export const INITIAL_COUNTS = {
  ready: 0,
  running: 0,
  /** these two are parts of `running` */
  discovering: 0,
  implementing: 0,
  completed: 0,
  /** a part of `completed` */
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
  completed: ["completed"],
  skipped: ["completed", "skipped"],
  failed: ["failed"],
  superseded: [],
};

export const displayKey = (task: DagTask): DagPhase | DagStatus => task.phase ?? task.status;

/** A task in such a phase holds one of the plan's slots. */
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

/** The pause will end by itself. */
export const isSelfHealingPause = (task: DagTask): boolean =>
  isRateLimitPaused(task) && (task.rateLimitAutoRetryCount ?? 0) < MOST_AUTO_RETRIES;

/** The plan came back from disk while a task was at work; nobody has decided yet that it goes on. */
export const wasCutShort = (
  { isInterrupted, isRestored }: Pick<DagSession, "isInterrupted" | "isRestored">,
  task: DagTask,
): boolean => isInterrupted && isRestored && isActivePhase(displayKey(task));

/** Its agent waits for a permission in its own chat, which the user mostly doesn't see. */
export const isAsking = (
  { isExecuting }: Pick<DagSession, "isExecuting">,
  { asksInChat }: DagTask,
): boolean => isExecuting && asksInChat !== undefined;

/** The tasks to which nothing happens until the user decides, in the plan's order. */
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
  `DAG execution finished: ${completed}/${total} tasks completed${skipped ? ` (${skipped} of them skipped, not built)` : ""}${failed ? `, ${failed} failed` : ""}. Review the results and continue.`;

/** What a verdict that hands the task to the user tells them. */
export function judgementOf(verdict: RevisionVerdict | undefined) {
  if (verdict?.type === "escalate_to_human")
    return { diagnosis: verdict.diagnosis, whatToLookAt: verdict.whatHumanShouldLookAt };
  if (verdict?.type === "plan_issue")
    return { diagnosis: verdict.issue, suggestedChanges: verdict.suggestedChanges };
  return undefined;
}
