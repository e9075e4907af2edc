/*
 * Answers with the state of a task and what it has to show. A task with an output file is read
 * piece by piece from `offset`, and the answer tells where to go on; one without a file gives its
 * result or its last steps.
 */
import type { Notifications } from "../tasks/notifications";
import { readOutput } from "../tasks/readOutput";
import { isOver, lastSteps, type Tasks } from "../tasks/tasks";
import { describeTask, findTask } from "./findTask";
import type { Tool } from "./tool";

export const createCheckTaskOutput = (tasks: Tasks, notifications: Notifications): Tool => ({
  name: "CheckTaskOutput",
  description:
    "Shows what a background task has printed, or an agent's result. Also for tasks that are over.",
  parameters: {
    type: "object",
    properties: {
      task_id: { type: "string" },
      offset: { type: "integer", description: "Where to go on, as the last call told" },
    },
    required: ["task_id"],
  },
  inReadOnlyChats: true,
  prepare: ({ task_id, offset = 0 }, context) => ({
    run: async () => {
      // Looked up when the call runs, so the state is the current one.
      const task = findTask(tasks, task_id, context);
      const { outputFile, result = "" } = task;
      if (!outputFile) {
        const text = isOver(task) ? result : lastSteps(task);
        return { raw: `${describeTask(task)}\n${text}`, task: { task_id } };
      }
      const { text, next, size } = await readOutput(outputFile, offset);
      // When a task ends, the model is notified. It needs no notification if it has now read the whole output of a task
      // that is over.
      if (isOver(task) && next === size) notifications.dropTask(task_id);
      // With 3000 of 5000 bytes read, the model is told to go on with offset 3000. A running task
      // gets this line even when everything so far has been read, because more may follow.
      const rest =
        next < size || !isOver(task) ? `\n[${next} of ${size} bytes; go on with offset ${next}]` : "";
      return {
        raw: text || "(no output yet)",
        forModel: `${describeTask(task)}\n${text || "(no output)"}${rest}`,
        task: { task_id, outputFile },
      };
    },
  }),
});
