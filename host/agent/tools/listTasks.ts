/*
 * Lists the calling chat's background tasks for the model, one line for each.
 */
import type { Tasks } from "../tasks/tasks";
import { describeTask } from "./findTask";
import type { Tool } from "./tool";

/**
 * Counted from the list's end: of 35 tasks, the first 5 are left out.
 */
const MOST_SHOWN = 30;

export const createListTasks = (tasks: Tasks): Tool => ({
  name: "ListTasks",
  description: "Lists this chat's background tasks, the newest last.",
  parameters: { type: "object", properties: {} },
  inReadOnlyChats: true,
  prepare: (_input, { chatId }) => ({
    run: () => ({
      raw:
        tasks.list(chatId).slice(-MOST_SHOWN).map(describeTask).join("\n") ||
        "This chat has no background tasks.",
    }),
  }),
});
