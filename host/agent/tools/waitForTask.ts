/*
 * Waits for a background task and reports its result, or says that it still runs. The wait can end
 * through the task itself, the time limit, a new message from the user or the end of the run. Only
 * the last is an error; after the others the task is looked up afresh.
 */
import { withTimeLimit } from "../../async/linkedAbort";
import type { Notifications } from "../tasks/notifications";
import { isOver, type Tasks } from "../tasks/tasks";
import { describeTask, findTask } from "./findTask";
import { MOST_SECONDS, readSeconds } from "./readSeconds";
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
      timeout: {
        type: "integer",
        description: `Seconds, at most ${MOST_SECONDS}; default: ${DEFAULT_SECONDS}`,
      },
    },
    required: ["task_id"],
  },
  inReadOnlyChats: true,
  prepare: ({ task_id, timeout = DEFAULT_SECONDS }, context) => {
    // The result isn't used: looking the task up here lets a failure come out before any waiting
    // starts.
    findTask(tasks, task_id, context);
    return {
      run: async () => {
        const { signal, userWrote } = context;
        const ends = userWrote ? AbortSignal.any([signal, userWrote]) : signal;
        await tasks.wait(task_id, withTimeLimit(ends, readSeconds(timeout) * 1000));
        // Both signals end the wait, but only a stopped run throws; a message from the user leads
        // to a normal answer.
        signal.throwIfAborted();
        const task = findTask(tasks, task_id, context);
        const { outputFile, result = "" } = task;
        const reference = { task_id, outputFile };
        const why = userWrote?.aborted ? "The user has written to you. " : "";
        if (!isOver(task)) return { raw: `${describeTask(task)}\n${why}It still runs.`, task: reference };
        // Reached only when the task is over and its result is about to be returned, so a separate
        // notice would repeat it.
        notifications.dropTask(task_id);
        const where = outputFile ? `\n[Output: ${outputFile}]` : "";
        return { raw: `${describeTask(task)}\n${result}${where}`, task: reference };
      },
    };
  },
});
