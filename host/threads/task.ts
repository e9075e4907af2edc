/**
 * Work that would block the host's event loop. It runs in a thread, which loads the code when the task first runs. If
 * the task takes longer than its limit, the thread is ended.
 */
export interface Task<Work = unknown> {
  name: string;
  load(): Promise<Work>;
  limitMs: number;
  /**
   * A name for the libraries or data that the task has to load, if that takes long and much memory. Tasks with the
   * same name share a thread, so that they're loaded only once.
   */
  loads?: string;
  /**
   * Runs the task in a separate process with limited memory. Quick and slow tasks don't share processes, so that quick
   * ones needn't wait for slow ones. With "by size", a task is slow if its first argument, a file's path or its bytes,
   * stands for much data.
   */
  apart?: "quick" | "slow" | "by size";
}

/** The tasks of one room. `host/taskWorker.ts` must list them too, or no thread finds them. */
export const tasks = <Plans extends Record<string, Omit<Task, "name">>>(plans: Plans) =>
  Object.fromEntries(Object.entries(plans).map(([name, plan]) => [name, { ...plan, name }])) as {
    [Name in keyof Plans]: Plans[Name] & { name: string };
  };

/** An order to a thread. The thread sends a `TaskReport` before it gets the next order. */
export interface TaskOrder {
  name: string;
  args: unknown[];
}
export type TaskReport = { result: unknown } | { error: string };
