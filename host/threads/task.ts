/**
 * Work that runs in another thread, since it would block the host's event loop. If it takes longer than `limitMs`, the
 * thread is ended.
 */
export interface Task<Work = unknown> {
  name: string;
  load(): Promise<Work>;
  limitMs: number;
  /**
   * Names libraries or data that load slowly. Tasks with the same text here run one after another, if possible in a
   * thread that has already loaded them.
   */
  loads?: string;
  /**
   * If this is set, the task runs in a separate process with limited memory. Quick and slow tasks run in different
   * processes, so that the quick ones needn't wait for the slow ones.
   *
   * "by size" means: slow if the task's first argument is a large file or many bytes, otherwise quick.
   */
  apart?: "quick" | "slow" | "by size";
}

/**
 * Gives each task its name, which is the task's key in `plans`. `host/taskWorker.ts` must list the tasks too, or no
 * thread finds them.
 */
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
