import { type DagPhase, type DagTestResult, isTerminalDagStatus } from "../../../contract";
import { type DagTasks, isActivePhase } from "../store/session";

/** Pure functions that decide what the orchestrator does next. */

const MAX_CONCURRENT = 5;
export const MOST_RED_RETRIES = 2;
export const MOST_REFINEMENTS = 2;
export const MOST_SPLIT_GENERATIONS = 2;

type Phases = ReadonlyMap<string, { phase: DagPhase }>;

/** The tasks to start in the free slots: first the queued ones, then those whose dependencies are done. */
export function tasksToStart(tasks: DagTasks, entries: Phases): string[] {
  const active = [...entries.values()].filter(({ phase }) => isActivePhase(phase)).length;
  const queued = [...entries].flatMap(([id, { phase }]) => (phase === "queued" ? [id] : []));
  const ready = [...tasks.values()].flatMap(({ id, status }) =>
    status === "ready" && (entries.get(id)?.phase ?? "pending") === "pending" ? [id] : [],
  );
  return [...queued, ...ready].slice(0, Math.max(0, MAX_CONCURRENT - active));
}

const SETTLED: DagPhase[] = ["completed", "failed", "skipped", "superseded"];

export const isSettled = (tasks: DagTasks, entries: Phases): boolean =>
  [...entries.values()].every(({ phase }) => SETTLED.includes(phase)) &&
  [...tasks.values()].every(({ status }) => isTerminalDagStatus(status));

/** Decides after a test run before the implementation, in which all tests must fail. */
export function afterRedCheck(result: DagTestResult, earlierRetries: number) {
  if (result.error) return "fail";
  if (result.passed > 0) return earlierRetries < MOST_RED_RETRIES ? "retryDiscovery" : "revise";
  return "implement";
}

export function afterGreenCheck(
  result: DagTestResult,
  task: { hasRungsLeft: boolean; refinementRounds: number; hasDiscoveryTab: boolean },
) {
  if (result.allPassed) return "complete";
  if (task.hasRungsLeft) return "climb";
  return task.hasDiscoveryTab && task.refinementRounds < MOST_REFINEMENTS ? "selfReview" : "revise";
}

/** Whether the review has changed the tests so that all of them fail again. */
export const wereTestsFixed = (
  { passed, total }: DagTestResult,
  before: DagTestResult | undefined,
): boolean => passed === 0 && total > 0 && (before?.passed !== passed || before.total !== total);

/** Returns why a task may not be split or given a prerequisite. */
export function checkMutationGuardrails(
  tasks: DagTasks,
  taskId: string,
  added: number,
  replacesSelf: boolean,
): string | undefined {
  const all = [...tasks.values()];
  const generation = tasks.get(taskId)?.splitGeneration ?? 0;
  if (added < 1) return `Mutation produced 0 new tasks for task "${taskId}"`;
  if (generation >= MOST_SPLIT_GENERATIONS)
    return `Split depth exceeded for task "${taskId}" (generation ${generation}, max ${MOST_SPLIT_GENERATIONS})`;
  const isLive = (key: string) => !["failed", "skipped", "superseded"].includes(key);
  const live =
    all.filter(({ phase, status }) => isLive(phase ?? status)).length - Number(replacesSelf) + added;
  // Counts only the plan's original tasks, recognised by their ids, so that the cap doesn't grow with each added task.
  const cap = 2 * all.filter(({ id }) => !/-(split|prereq)-\d+$/.test(id)).length;
  return live > cap
    ? `DAG growth cap exceeded: adding ${added} tasks would bring live count to ${live} (cap: ${cap})`
    : undefined;
}
