import type { Threads } from "../../host/threads/threads";

/** Runs each task where it's called, so that a test needs no threads. */
export const threadsInPlace: Threads = {
  run: async (task, ...args) => (await task.load())(...args),
  close: async () => {},
};
