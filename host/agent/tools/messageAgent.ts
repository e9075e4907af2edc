/*
 * Passes a message to a running agent of the same chat. `findTask` comes first and throws for an
 * id this chat doesn't have; the message then goes through the `tell` of the task's control.
 */
import { isOver, type Tasks } from "../tasks/tasks";
import { findTask } from "./findTask";
import { type Tool, ToolError } from "./tool";

export const createMessageAgent = (tasks: Tasks): Tool => ({
  name: "MessageAgent",
  description: "Sends a running agent a message, which it reads after its present step.",
  parameters: {
    type: "object",
    properties: { task_id: { type: "string" }, message: { type: "string" } },
    required: ["task_id", "message"],
  },
  inReadOnlyChats: true,
  prepare: ({ task_id, message }, context) => ({
    run: () => {
      const task = findTask(tasks, task_id, context);
      const tell = tasks.control(task_id)?.tell;
      // This check comes first, since a finished agent without `tell` would otherwise be called a
      // command.
      if (isOver(task))
        throw new ToolError("This agent is done. Start a new one and tell it what it needs to know.");
      if (!tell) throw new ToolError("This task is a command; only agents read messages.");
      tell(message);
      return { raw: `"${task.name}" will read it after its present step.` };
    },
  }),
});
