import { vi } from "vitest";

/** Runs the work on the test's fake clock. Modules that it imports meanwhile load in real time. */
export async function passTime<T>(work: Promise<T>): Promise<T> {
  let isOver = false;
  const ended = work.finally(() => {
    isOver = true;
  });
  while (!isOver) {
    await vi.runAllTimersAsync();
    await vi.dynamicImportSettled();
  }
  return ended;
}
