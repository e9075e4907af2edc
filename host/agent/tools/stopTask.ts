/*
 * Stops a background task and answers with its state afterwards; a task that is already over is
 * only described, so a repeated call does no harm.
 */
import type { Notifications } from "../tasks/notifications";
import { isOver, lastSteps, type Tasks } from "../tasks/tasks";
import { describeTask, findTask } from "./findTask";
import type { Tool } from "./tool";

export const createStopTask = (tasks: Tasks, notifications: Notifications): Tool => ({
  name: "StopTask",
  description: "Ends a background task with everything it started.",
  parameters: { type: "object", properties: { task_id: { type: "string" } }, required: ["task_id"] },
  inReadOnlyChats: true,
  prepare: ({ task_id }, context) => ({
    run: async () => {
      const task = findTask(tasks, task_id, context);
      if (isOver(task)) return { raw: `It was over already: ${describeTask(task)}` };
      await tasks.control(task_id)?.stop();
      // This answer already tells the model that the task ended, so its notification is dropped.
      notifications.dropTask(task_id);
      // The task is looked up again after the stop, so that the answer describes its state from
      // then on.
      const stopped = findTask(tasks, task_id, context);
      // A stopped agent may have left files half done. So the answer names the last steps that it took.
      const steps = stopped.type === "agent" ? `\n${lastSteps(stopped)}` : "";
      return { raw: `Stopped: ${describeTask(stopped)}${steps}` };
    },
  }),
});
