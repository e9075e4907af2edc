/** Runs tasks for the host. The host starts this file either as one of its threads or as a separate process. */

import { parentPort, Worker } from "node:worker_threads";
import { agentTasks } from "./agent/threadTasks";
import { codeMapTasks } from "./codeMap/threadTasks";
import { fileChangeTasks } from "./fileChanges/threadTasks";
import { fileTasks } from "./files/threadTasks";
import { skillTasks } from "./skills/threadTasks";
import { studioTasks } from "./studio/threadTasks";
import type { Task, TaskOrder, TaskReport } from "./threads/task";

const TASKS: Record<string, Task> = {
  ...agentTasks,
  ...codeMapTasks,
  ...fileChangeTasks,
  ...fileTasks,
  ...skillTasks,
  ...studioTasks,
};

/**
 * If this file runs as a separate process, this script kills the process when it needs too much memory or when the host
 * has ended. The script runs in a thread of its own, since a task can block the main one.
 */
const GUARD = `
const { host, mostMemory } = require("node:worker_threads").workerData;
setInterval(() => {
  if (process.ppid !== host || process.memoryUsage.rss() > mostMemory) process.kill(process.pid, "SIGKILL");
}, 50);`;

if (!parentPort)
  new Worker(GUARD, {
    eval: true,
    execArgv: [],
    workerData: { host: process.ppid, mostMemory: Number(process.argv[2]) },
  }).unref();

const orders = parentPort ?? process;

orders.on("message", async ({ name, args }: TaskOrder) => {
  const report = (outcome: TaskReport) =>
    parentPort ? parentPort.postMessage(outcome) : process.send?.(outcome);
  try {
    const work = (await TASKS[name].load()) as (...args: unknown[]) => unknown;
    report({ result: await work(...args) });
  } catch (error) {
    report({ error: error instanceof Error ? error.message : String(error) });
  }
});
