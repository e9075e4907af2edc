/** Work that runs in a thread, since it would block the host's event loop. The thread is ended after `limitMs`. */
export interface Task<Work = unknown> {
  name: string;
  load(): Promise<Work>;
  limitMs: number;
  /** Names libraries or data that load slowly. Tasks with the same text here share a thread. */
  loads?: string;
  /**
   * Runs the task in a separate process with limited memory. Quick tasks needn't wait there for slow ones.
   *
   * With "by size", a task is slow if its first argument is a large file or many bytes.
   */
  apart?: "quick" | "slow" | "by size";
}

/** Gives each task its name. `host/taskWorker.ts` must list the tasks too, or no thread finds them. */
export const tasks = <Plans extends Record<string, Omit<Task, "name">>>(plans: Plans) =>
  Object.fromEntries(Object.entries(plans).map(([name, plan]) => [name, { ...plan, name }])) as {
    [Name in keyof Plans]: Plans[Name] & { name: string };
  };

/** Tells a thread to run a task. The thread answers with a `TaskReport`. */
export interface TaskOrder {
  name: string;
  args: unknown[];
}
export type TaskReport = { result: unknown } | { error: string };
