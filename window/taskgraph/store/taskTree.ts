import type { DagTask } from "../../../contract";
import type { DagTasks } from "./session";

export interface TaskTreeRow {
  task: DagTask;
  depth: number;
  /** the last of its siblings */
  isLast: boolean;
  /** for each ancestor below the root: whether it has later siblings */
  guides: boolean[];
}

/**
 * Lists every task once. A task with several dependencies stands below the one that has the longest chain of
 * dependencies itself.
 */
export function orderTaskTree(tasks: DagTasks): TaskTreeRow[] {
  const all = [...tasks.values()];
  const dependenciesOf = ({ dependencies }: DagTask) => all.filter(({ id }) => dependencies.includes(id));
  const lengths = new Map<DagTask, number>();
  function chainLength(task: DagTask): number {
    if (!lengths.has(task)) {
      // Set before the recursion, so that a cycle ends here.
      lengths.set(task, 0);
      lengths.set(task, Math.max(0, ...dependenciesOf(task).map((other) => chainLength(other) + 1)));
    }
    return lengths.get(task) ?? 0;
  }

  const children = new Map<DagTask | undefined, DagTask[]>();
  for (const task of all) {
    const [parent] = dependenciesOf(task).sort((a, b) => chainLength(b) - chainLength(a));
    children.set(parent, [...(children.get(parent) ?? []), task]);
  }

  const rows = new Map<DagTask, TaskTreeRow>();
  function walk(siblings: DagTask[], depth: number, guides: boolean[]): void {
    for (const task of siblings) {
      if (rows.has(task)) continue;
      const isLast = task === siblings.at(-1);
      rows.set(task, { task, depth, isLast, guides });
      walk(children.get(task) ?? [], depth + 1, depth ? [...guides, !isLast] : []);
    }
  }
  walk(children.get(undefined) ?? [], 0, []);
  for (const task of all) walk([task], 0, []);
  return [...rows.values()];
}

export const listHumanReviewTaskIds = (tasks: DagTasks): string[] =>
  orderTaskTree(tasks).flatMap(({ task }) => (task.phase === "human_review" ? [task.id] : []));

export interface ResolutionPosition {
  current: number;
  total: number;
}

export function resolutionPosition(ids: readonly string[], id: string | null): ResolutionPosition | null {
  const index = id ? ids.indexOf(id) : -1;
  return index < 0 ? null : { current: index + 1, total: ids.length };
}
