// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Tooltip } from "./Tooltip";

// The tooltip's delay and its hover check both run on timers, so the clock is replaced before
// anything renders.
beforeEach(() => void vi.useFakeTimers());
// Unmounting comes first, while the fake clock is still in place, so the component clears its
// timers on the clock that made them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * `act` also applies the state changes and effects that the timers cause, so the next line sees
 * the finished page.
 */
const wait = (ms: number) => act(() => vi.advanceTimersByTime(ms));
const anchor = () => screen.getByText("anchor");
const isOpen = () => screen.queryByRole("tooltip") !== null;

test("opens after its delay and closes when the pointer leaves", () => {
  render(
    <Tooltip delay={1000} content="Close tab" keyShortcuts={["Ctrl", "W"]}>
      anchor
    </Tooltip>,
  );
  fireEvent.pointerEnter(anchor());
  wait(900);
  // Leaves after 900 of 1000 ms. The next wait passes the original deadline, which shows that the
  // pending timer was cancelled.
  fireEvent.pointerLeave(anchor());
  wait(1000);
  expect(isOpen()).toBe(false);
  fireEvent.pointerEnter(anchor());
  wait(1000);
  // The keys are joined with "+", and the content follows without a space in the text.
  expect(screen.getByRole("tooltip").textContent).toBe("Ctrl+WClose tab");
  fireEvent.pointerLeave(anchor());
  expect(isOpen()).toBe(false);
});

test("closes by itself when the pointer is no longer over its anchor", () => {
  render(<Tooltip content="Close tab">anchor</Tooltip>);
  fireEvent.pointerEnter(anchor());
  // The default delay is 100 ms, so this opens the tooltip and starts its hover check, which runs
  // every 100 ms. Simulated events don't make `:hover` match, so the next 100 ms close it.
  wait(100);
  expect(isOpen()).toBe(true);
  wait(100);
  expect(isOpen()).toBe(false);
});

test("a tooltip disabled while it waits never opens", () => {
  const { rerender } = render(<Tooltip content="Close tab">anchor</Tooltip>);
  fireEvent.pointerEnter(anchor());
  // The delay is still running here; the change to `disabled` has to clear it.
  rerender(
    <Tooltip content="Close tab" disabled>
      anchor
    </Tooltip>,
  );
  wait(500);
  expect(isOpen()).toBe(false);
});

test("opens where Tab leads, until the next key", () => {
  render(<Tooltip content="Close tab">anchor</Tooltip>);
  fireEvent.keyUp(anchor(), { key: "Escape" });
  expect(isOpen()).toBe(false);
  fireEvent.keyUp(anchor(), { key: "Tab" });
  // Opened by Tab, the tooltip outlasts many hover checks, since these only run while it's open
  // through the pointer.
  wait(1000);
  expect(isOpen()).toBe(true);
  fireEvent.keyDown(anchor(), { key: "Escape" });
  expect(isOpen()).toBe(false);
});
