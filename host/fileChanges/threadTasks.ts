import { tasks } from "../threads/task";

export const fileChangeTasks = tasks({
  countChangedLines: {
    load: async () => (await import("./countChangedLines")).countChangedLines,
    limitMs: 10_000,
  },
  withOthersChanges: {
    load: async () => (await import("../../contract/withOthersChanges")).withOthersChanges,
    limitMs: 10_000,
  },
});
