import { tasks } from "../threads/task";

/** Git itself ends earlier. */
const GIT_LIMIT_MS = 60_000;

export const agentTasks = tasks({
  htmlToMarkdown: {
    load: async () => (await import("./tools/htmlToMarkdown")).htmlToMarkdown,
    limitMs: 20_000,
  },
  withSavedTexts: {
    load: async () => (await import("./changes/withSavedTexts")).withSavedTexts,
    limitMs: 20_000,
  },
  // A command that may write needs Git before and after it. Each start of a program slows the process that starts it, and a
  // large one such as the host the most.
  readWorkTree: {
    load: async () => (await import("../system/git/readWorkTree")).readWorkTree,
    limitMs: GIT_LIMIT_MS,
    apart: "quick",
  },
  readNumbers: {
    load: async () => (await import("../system/git/readWorkTree")).readNumbers,
    limitMs: GIT_LIMIT_MS,
    apart: "quick",
  },
  readCheckedOut: {
    load: async () => (await import("../system/git/readWorkTree")).readCheckedOut,
    limitMs: GIT_LIMIT_MS,
    apart: "quick",
  },
});
