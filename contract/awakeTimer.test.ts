/*
 * Steps a fake clock through ticks of 5 seconds, shifting the time of day before some, and checks
 * that the timer ends on exactly the expected tick.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startAwakeTimer } from "./awakeTimer";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

// For the night, the late tick counts as 90,000 / 5 = 18,000 ms; the other 72,000 take 15 ticks,
// 16 in all.
it.each([
  { where: "in a page that is shown", ms: 90_000, late: [], ticks: 18 },
  { where: "in a hidden page", ms: 300_000, late: Array(5).fill(55_000), ticks: 5 },
  { where: "on a machine that sleeps for a night", ms: 90_000, late: [8 * 3_600_000], ticks: 16 },
  { where: "when the clock is put back", ms: 90_000, late: [-3_600_000], ticks: 18 },
])("ends after the time in which anybody could have spoken, $where", ({ ms, late, ticks }) => {
  const end = vi.fn();
  startAwakeTimer(ms, end);
  for (let tick = 1; tick <= ticks; tick++) {
    expect(end).not.toHaveBeenCalled();
    vi.setSystemTime(Date.now() + (late[tick - 1] ?? 0));
    vi.advanceTimersByTime(5000);
  }
  expect(end).toHaveBeenCalledOnce();
});
