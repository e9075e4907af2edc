/**
 * Work that would hold the host's loop. Its code loads in the thread that first does it. A task that takes longer than
 * its limit is ended together with its thread.
 */
export interface Task<Work = unknown> {
  /** by which the thread finds it */
  name: string;
  load(): Promise<Work>;
  limitMs: number;
  /**
   * What the task loads that takes long and much memory. Tasks with the same name here share one thread, so that it's
   * loaded only once.
   */
  loads?: string;
  /**
   * Has the task done in a separate process with a limit for its memory. Quick and slow tasks have different ones, so
   * that a quick one needn't wait.
   */
  apart?: "quick" | "slow" | "by size";
}

/** The tasks of one room. `taskWorker.ts` knows all rooms that have some. */
export const tasks = <Plans extends Record<string, Omit<Task, "name">>>(plans: Plans) =>
  Object.fromEntries(Object.entries(plans).map(([name, plan]) => [name, { ...plan, name }])) as {
    [Name in keyof Plans]: Plans[Name] & { name: string };
  };

/** One task at a time comes in; its result or its error goes out. */
export interface TaskOrder {
  name: string;
  args: unknown[];
}
export type TaskReport = { result: unknown } | { error: string };
