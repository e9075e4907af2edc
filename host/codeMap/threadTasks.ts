import { tasks } from "../threads/task";

export const codeMapTasks = tasks({
  findSources: {
    load: async () => (await import("./sources/findSources")).findSources,
    limitMs: 120_000,
  },
  readSources: {
    load: async () => (await import("./sources/readSources")).readSources,
    limitMs: 120_000,
  },
  linkSources: {
    load: async () => (await import("./graph/linkSources")).linkSources,
    limitMs: 300_000,
  },
  makeMap: {
    load: async () => (await import("./graph/makeMap")).makeMap,
    limitMs: 120_000,
  },
  readMap: {
    load: async () => (await import("./graph/makeMap")).readMap,
    limitMs: 60_000,
  },
  describeCalls: {
    load: async () => (await import("./graph/definitions")).describeCalls,
    limitMs: 15_000,
  },
  findDefinitions: {
    load: async () => (await import("./graph/definitions")).findDefinitions,
    limitMs: 15_000,
  },
});
