/**
 * Work that would block the host's event loop, and so runs in a thread, which loads the code at the first use. A task
 * that takes longer than its limit is ended together with its thread.
 */
export interface Task<Work = unknown> {
  /** by which the thread finds it */
  name: string;
  load(): Promise<Work>;
  limitMs: number;
  /**
   * A name for what the task must load, when that takes long and much memory. Tasks with the same name share a thread,
   * so that it's loaded only once.
   */
  loads?: string;
  /**
   * Runs the task in a separate process with limited memory. Quick and slow tasks don't share processes, so that a
   * quick one needn't wait. With "by size", a large file makes the task a slow one.
   */
  apart?: "quick" | "slow" | "by size";
}

/** The tasks of one room. `host/taskWorker.ts` must list them too, or no thread finds them. */
export const tasks = <Plans extends Record<string, Omit<Task, "name">>>(plans: Plans) =>
  Object.fromEntries(Object.entries(plans).map(([name, plan]) => [name, { ...plan, name }])) as {
    [Name in keyof Plans]: Plans[Name] & { name: string };
  };

/** What a thread is told to do. It answers with a `TaskReport` before it gets the next order. */
export interface TaskOrder {
  name: string;
  args: unknown[];
}
export type TaskReport = { result: unknown } | { error: string };
