import type { Notifications } from "../tasks/notifications";
import { isOver, type Tasks } from "../tasks/tasks";
import { describeTask, findTask } from "./findTask";
import type { Tool } from "./tool";

const DEFAULT_SECONDS = 600;

export const createWaitForTask = (tasks: Tasks, notifications: Notifications): Tool => ({
  name: "WaitForTask",
  description:
    "Waits until a background task is over and gives its result. Only when you can't go on without it: you're told anyway when a task ends.",
  parameters: {
    type: "object",
    properties: {
      task_id: { type: "string" },
      timeout: { type: "integer", description: `Seconds; default: ${DEFAULT_SECONDS}` },
    },
    required: ["task_id"],
  },
  inReadOnlyChats: true,
  prepare: ({ task_id, timeout = DEFAULT_SECONDS }, context) => {
    findTask(tasks, task_id, context);
    return {
      run: async () => {
        await waitFor(tasks.wait(task_id), timeout * 1000, context.signal);
        const task = findTask(tasks, task_id, context);
        const outputFile = task.outputFile as string | undefined;
        const reference = { task_id, ...(outputFile ? { outputFile } : {}) };
        if (!isOver(task)) return { raw: `${describeTask(task)}\nIt still runs.`, task: reference };
        notifications.dropTask(task_id);
        const where = outputFile ? `\n[Output: ${outputFile}]` : "";
        return { raw: `${describeTask(task)}\n${task.result ?? ""}${where}`, task: reference };
      },
    };
  },
});

function waitFor(end: Promise<void>, ms: number, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(done, ms);
    function done(): void {
      clearTimeout(timer);
      signal.removeEventListener("abort", done);
      if (signal.aborted) reject(signal.reason);
      else resolve();
    }
    signal.addEventListener("abort", done, { once: true });
    end.then(done);
  });
}
