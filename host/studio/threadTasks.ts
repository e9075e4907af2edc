/*
 * Registers listContext as a task whose module is imported on demand.
 */
import { tasks } from "../threads/task";

export const studioTasks = tasks({
  listContext: {
    load: async () => (await import("./listContext")).listContext,
    limitMs: 30_000,
  },
});
