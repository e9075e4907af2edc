/*
 * Looks up a background task for the calling chat and words a task as one line of text.
 */
import { basename } from "node:path";
import type { BackgroundTask } from "../../../contract";
import type { Tasks } from "../tasks/tasks";
import { type ToolContext, ToolError } from "./tool";

export function findTask(tasks: Tasks, taskId: string, { chatId, paths }: ToolContext): BackgroundTask {
  const task = tasks.get(taskId);
  // A task of another chat is treated like an unknown id, and the error lists only this chat's
  // ids.
  if (task?.sessionId === chatId) {
    // The output's path is computed again, since the project may have been moved.
    const { outputFile } = task;
    return outputFile ? { ...task, outputFile: paths.outputFile(basename(outputFile)) } : task;
  }
  const known = tasks.list(chatId).map(({ id }) => id);
  throw new ToolError(
    `There is no task ${taskId}.${known.length ? ` This chat's tasks: ${known.join(", ")}.` : ""}`,
  );
}

export function describeTask({ id, type, name, status, exitCode }: BackgroundTask): string {
  // An exit code of 0 is left out, just like a missing one.
  const end = exitCode ? `${status} with exit code ${exitCode}` : status;
  return `${id} (${type === "agent" ? "agent" : "command"}, ${end}): ${name}`;
}
