/*
 * Checks on a frozen clock that many lines or many bytes each bring a wait for the rest of the
 * second.
 */
import { expect, it, vi } from "vitest";
import { flowLimit } from "./flowLimit";

// 15,000,000 bytes count as 750 lines, so the second piece passes 1000 at 400 ms, which leaves
// 600.
it("makes a server wait that says too much in a second, by its lines or their length", () => {
  vi.useFakeTimers({ now: 10_000 });
  const [lines, bytes] = [flowLimit(), flowLimit()];
  expect([lines(900, 900), bytes(15_000_000, 1)]).toEqual([0, 0]);
  vi.advanceTimersByTime(400);
  expect([lines(900, 900), bytes(15_000_000, 1)]).toEqual([600, 600]);
  vi.advanceTimersByTime(600);
  expect([lines(900, 900), bytes(15_000_000, 1)]).toEqual([0, 0]);
  vi.useRealTimers();
});
