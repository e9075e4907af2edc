import { parentPort } from "node:worker_threads";
import { type TaskName, tasks } from "./tasks";

/** One task at a time comes in; its result or its error goes out. */
export interface TaskOrder {
  name: TaskName;
  args: unknown[];
}
export type TaskReport = { result: unknown } | { error: string };

parentPort?.on("message", async ({ name, args }: TaskOrder) => {
  const report = (outcome: TaskReport) => parentPort?.postMessage(outcome);
  try {
    const work = (await tasks[name].load()) as (...args: unknown[]) => unknown;
    report({ result: await work(...args) });
  } catch (error) {
    report({ error: error instanceof Error ? error.message : String(error) });
  }
});
