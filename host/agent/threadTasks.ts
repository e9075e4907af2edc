import { tasks } from "../threads/task";

/** Git itself ends earlier. */
const GIT_LIMIT_MS = 60_000;

export const agentTasks = tasks({
  htmlToMarkdown: {
    load: async () => (await import("./tools/htmlToMarkdown")).htmlToMarkdown,
    limitMs: 20_000,
  },
  // Starting a program holds the thread that does it, and a command that may write needs Git before and after it.
  readWorkTree: {
    load: async () => (await import("../system/git/readWorkTree")).readWorkTree,
    limitMs: GIT_LIMIT_MS,
  },
  readCheckedOut: {
    load: async () => (await import("../system/git/readWorkTree")).readCheckedOut,
    limitMs: GIT_LIMIT_MS,
  },
});
