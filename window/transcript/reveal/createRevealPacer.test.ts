/*
 * Checks the pace of the reveal on a fake clock, with animation frames replaced by timers of 16
 * ms. `play` starts a pacer that counts the initial text as shown, and records the lengths and
 * draining signals that it reports.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { createRevealPacer, type RevealOptions } from "./createRevealPacer";

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("requestAnimationFrame", (step: (time: number) => void) =>
    setTimeout(() => step(performance.now()), 16),
  );
  // Has to follow `useFakeTimers`, so that the faked `clearTimeout` is passed on, which knows the
  // ids of the timers above.
  vi.stubGlobal("cancelAnimationFrame", clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const options: RevealOptions = { isAnimated: true, sprint: false, rateMultiplier: 1, isTextComplete: false };

function play(initial: string) {
  const shown: number[] = [initial.length];
  const draining: boolean[] = [];
  const pacer = createRevealPacer(
    initial.length,
    (length) => shown.push(length),
    (isDraining) => draining.push(isDraining),
  );
  pacer.update(initial, options);
  return { pacer, shown, draining, seen: (text: string) => text.slice(0, shown.at(-1)) };
}

it("shows what was there at once, and later text word by word within a third of a second", () => {
  const { pacer, shown, draining, seen } = play("Hello ");
  expect(draining).toEqual([]);
  const text = `Hello ${"word ".repeat(300)}`;
  pacer.update(text, options);
  // 300 waiting words over a lag of 0.3 seconds give 1000 words per second. The first frame only
  // starts the clock, so at most about 80 words are due here.
  vi.advanceTimersByTime(100);
  expect(seen(text)).toMatch(/word$/);
  expect(seen(text).length).toBeLessThan(text.length / 2);
  vi.advanceTimersByTime(300);
  // The last blank is still missing, because it's shown only after a rest of 500 ms.
  expect(seen(text)).toBe(text.trimEnd());
  expect(shown.length).toBeLessThan(14);
  expect(draining).toEqual([true, false]);
});

it("holds a broken word back until the text rests or is complete", () => {
  const { pacer, seen } = play("");
  const text = "A half wo";
  pacer.update(text, options);
  // Three words over 0.3 seconds give 10 per second, so "half" appears after about 0.22 seconds
  // and the rest ends after about 0.72, between the two checks.
  vi.advanceTimersByTime(600);
  expect(seen(text)).toBe("A half");
  vi.advanceTimersByTime(400);
  expect(seen(text)).toBe(text);

  const longer = "A half word and an en";
  pacer.update(longer, options);
  pacer.update(longer, { ...options, isTextComplete: true });
  vi.advanceTimersByTime(1000);
  expect(seen(longer)).toBe(longer);
});

it("shows the sign of a list or a heading only together with the word after it", () => {
  const { pacer, shown, seen } = play("");
  const text = "Changes:\n- One\n\n## More\n\n1. Two\n2. ";
  // Cuts the text before each word and finally at its end. The 200 ms between pieces stay below
  // the rest of 500 ms, which would show a sign on its own.
  for (const { index } of text.matchAll(/(?<=\s)(?=\S)|$/g)) {
    pacer.update(text.slice(0, index), options);
    vi.advanceTimersByTime(200);
  }
  const lastWords = shown.map((length) => text.slice(0, length).split(/\s/).at(-1));
  expect(lastWords).toEqual(["", "Changes:", "One", "More", "Two"]);
  pacer.update(text, { ...options, isTextComplete: true });
  vi.advanceTimersByTime(200);
  expect(seen(text)).toBe(text.trimEnd());
});

it("shows a text that took another's place whole, and all text where nothing moves", () => {
  const { pacer, seen, draining } = play("A long first text");
  // "Short" has 5 characters, fewer than the 17 already shown, so the cursor jumps to its end.
  pacer.update("Short", options);
  expect(seen("Short")).toBe("Short");
  pacer.update("Short and more to come", options);
  pacer.update("Short and more to come", { ...options, isAnimated: false });
  expect(draining).toEqual([true, false]);
  // With the animation off, the cursor moved to the end without a call of `show`. This update
  // reports the full length.
  pacer.update("Short and more to come", options);
  expect(seen("Short and more to come")).toBe("Short and more to come");
});

it("catches up in small steps after the window stood still", () => {
  const { pacer, shown, seen } = play("");
  const text = "word ".repeat(2000);
  pacer.update(text, options);
  vi.advanceTimersByTime(1000);
  const steps = shown.slice(1).map((length, index) => length - shown[index]);
  // The limit of 600 characters is checked before each word, so a step can exceed it by one word
  // at most.
  expect(Math.max(...steps)).toBeLessThan(700);
  expect(seen(text)).toBe(text.trimEnd());
});
