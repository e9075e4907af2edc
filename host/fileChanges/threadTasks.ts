import { tasks } from "../threads/task";

export const fileChangeTasks = tasks({
  acceptedText: {
    load: async () => (await import("./acceptedText")).acceptedText,
    limitMs: 10_000,
  },
  countChangedLines: {
    load: async () => (await import("./countChangedLines")).countChangedLines,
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
  addToProse: {
    load: async () => (await import("./mergeProse")).addToProse,
    limitMs: 10_000,
  },
  mergeProse: {
    load: async () => (await import("./mergeProse")).mergeProse,
    limitMs: 10_000,
  },
  withFormatOf: {
    load: async () => (await import("./withFormatOf")).withFormatOf,
    limitMs: 10_000,
  },
  withOthersChanges: {
    load: async () => (await import("../../contract/withOthersChanges")).withOthersChanges,
    limitMs: 10_000,
  },
});
