/*
 * Pairs each job on texts and files with a loader and a limit, for callers to pass to
 * `threads.run`, as `takeInChanges` does with `mergeTexts`.
 */
import { tasks } from "../threads/task";

export const fileChangeTasks = tasks({
  acceptedText: {
    // The import sits inside the function, so building this table doesn't yet load the module that
    // does the work.
    load: async () => (await import("./textDiffs")).acceptedText,
    limitMs: 10_000,
  },
  countChangedLines: {
    load: async () => (await import("./textDiffs")).countChangedLines,
    limitMs: 10_000,
  },
  findFiles: {
    load: async () => (await import("./findFiles")).findFiles,
    limitMs: 20_000,
  },
  findMoved: {
    load: async () => (await import("./findMoved")).findMoved,
    limitMs: 10_000,
  },
  ownText: {
    load: async () => (await import("./ownText")).ownText,
    limitMs: 10_000,
  },
  mergeTexts: {
    load: async () => (await import("./mergeTexts")).mergeTexts,
    limitMs: 10_000,
  },
  withOthersChanges: {
    load: async () => (await import("../../contract/withOthersChanges")).withOthersChanges,
    limitMs: 10_000,
  },
});
