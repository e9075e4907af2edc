// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { isTyping, whenRested } from "./questions";

const tell = (type: string) =>
  document.querySelector("textarea")?.dispatchEvent(new CompositionEvent(type, { bubbles: true }));

// The field must be in the document before the composition starts, because the listener sits on
// `document` and an event in a detached element wouldn't reach it.
beforeEach(() => {
  vi.useFakeTimers();
  document.body.innerHTML = "<textarea></textarea>";
  tell("compositionstart");
});
afterEach(() => vi.useRealTimers());

it("lets those who wait for a pause go on in the order in which they came", async () => {
  const order: number[] = [];
  void whenRested().then(() => order.push(1));
  await vi.advanceTimersByTimeAsync(30);
  void whenRested().then(() => order.push(2));
  await vi.advanceTimersByTimeAsync(35);
  tell("compositionend");
  // At 65 ms the composition is over, but the pause that began at 50 ms still runs. The third
  // caller must join it until 100 ms; if it went by `isTyping` alone, it would overtake the first
  // two.
  void whenRested().then(() => order.push(3));
  await vi.advanceTimersByTimeAsync(100);
  expect(order).toEqual([1, 2, 3]);
});

it("waits for no field that went in the middle of a word", () => {
  expect(isTyping()).toBe(true);
  document.body.innerHTML = "";
  expect(isTyping()).toBe(false);
});
