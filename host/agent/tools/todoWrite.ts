/*
 * Turns the model's list of steps into lines of text with a mark for each status; nothing is
 * stored between calls, which is why each call needs the whole list.
 */
import type { Tool } from "./tool";

const MARKS: Record<string, string> = { completed: "[x]", in_progress: "[~]", pending: "[ ]" };

export const todoWrite: Tool = {
  name: "TodoWrite",
  description:
    "Keeps your list of steps for work of three steps or more. Give the whole list each time, with one step in progress.",
  parameters: {
    type: "object",
    properties: {
      todos: {
        type: "array",
        items: {
          type: "object",
          properties: {
            content: { type: "string" },
            status: { type: "string", enum: ["pending", "in_progress", "completed"] },
          },
          required: ["content", "status"],
        },
      },
    },
    required: ["todos"],
  },
  inReadOnlyChats: true,
  // A completed step "Test" becomes "[x] Test". A status without a mark is shown as "[ ]", like a
  // pending step, and an empty list gives an empty text.
  prepare: ({ todos }) => ({
    run: () => ({
      // Some models give each step as a plain text instead of an object.
      raw: todos
        .map((todo: string | { content: string; status: string }) =>
          typeof todo === "string" ? `[ ] ${todo}` : `${MARKS[todo.status] ?? "[ ]"} ${todo.content}`,
        )
        .join("\n"),
    }),
  }),
};
