import { tasks } from "../threads/task";

export const agentTasks = tasks({
  htmlToMarkdown: {
    load: async () => (await import("./tools/htmlToMarkdown")).htmlToMarkdown,
    limitMs: 20_000,
  },
});
