import { vi } from "vitest";

/** Lets the work end on a test's own time. What it loads on its way comes on the real one. */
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
