// @vitest-environment happy-dom
import { act, cleanup, render } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useLayoutStore } from "../layout/layoutStore";
import { useGlobalShortcuts } from "./useGlobalShortcuts";

const showCheatSheet = vi.fn();
/**
 * The textarea plays the editor, recognized by its wrapper's class, and the input plays the search
 * field that should receive the focus.
 */
function Window() {
  useGlobalShortcuts(showCheatSheet);
  return (
    <div className="monaco-wrapper">
      <textarea />
      <search>
        <input />
      </search>
    </div>
  );
}

const raised = vi.fn();
/**
 * Focuses the field as a search panel would. The hook then finds the focus inside `search` and
 * doesn't raise the event a second time.
 */
const record = (event: Event) => {
  raised(event.type, (event as CustomEvent).detail?.mode);
  if (event.type === "focus-file-search") document.querySelector<HTMLElement>("search input")?.focus();
};
const EVENTS = ["focus-file-search", "open-model-picker", "cycle-workflow-mode"];

beforeEach(() => {
  vi.useFakeTimers();
  for (const name of EVENTS) window.addEventListener(name, record);
  render(<Window />);
});
// Unmounting calls `showCheatSheet(false)` once more, so the mocks are cleared only after it.
afterEach(() => {
  cleanup();
  for (const name of EVENTS) window.removeEventListener(name, record);
  vi.clearAllMocks();
  vi.useRealTimers();
});

/**
 * Returns whether a shortcut took the key. The 200 ms let a delayed second focus event fire, which
 * would show up in the recorded calls.
 */
const press = (key: string, init: KeyboardEventInit = {}, target: EventTarget = document.body) => {
  const event = new KeyboardEvent("keydown", {
    key,
    ctrlKey: true,
    bubbles: true,
    cancelable: true,
    ...init,
  });
  act(() => void target.dispatchEvent(event));
  act(() => void vi.advanceTimersByTime(200));
  return event.defaultPrevented;
};

// Null means that no shortcut may react: no event is raised and the key keeps its default effect.
test.each<[string, KeyboardEventInit, unknown[] | null]>([
  ["f", {}, ["focus-file-search", "all"]],
  ["e", {}, ["focus-file-search", "filename"]],
  ["E", { shiftKey: true }, ["focus-file-search", "content"]],
  ["?", { shiftKey: true }, ["open-model-picker", undefined]],
  [".", {}, ["cycle-workflow-mode", undefined]],
  [">", { shiftKey: true }, null],
  ["f", { ctrlKey: false }, null],
])("%s %o", (key, init, expected) => {
  expect(press(key, init)).toBe(expected !== null);
  expect(raised.mock.calls).toEqual(expected ? [expected] : []);
});

test("a search opens the side panel, but leaves the editor its own", () => {
  useLayoutStore.getState().setTopCollapsed(true);
  // From inside the editor the key is left alone and the panel stays collapsed.
  expect(press("f", {}, document.querySelector("textarea") as Element)).toBe(false);
  expect(useLayoutStore.getState().topCollapsed.chat).toBe(true);
  press("f");
  expect(useLayoutStore.getState().topCollapsed.chat).toBe(false);
});

test("the modifier held alone shows the cheat sheet until it is released", () => {
  press("Control");
  // Together with the 200 ms that `press` lets pass, this makes the 3000 ms after which the sheet
  // appears.
  act(() => void vi.advanceTimersByTime(2800));
  // The sheet is already open, so the wheel must not close it.
  window.dispatchEvent(new WheelEvent("wheel"));
  expect(showCheatSheet).toHaveBeenLastCalledWith(true);
  window.dispatchEvent(new KeyboardEvent("keyup", { key: "Control" }));
  expect(showCheatSheet).toHaveBeenLastCalledWith(false);
  // Another key or the wheel during the wait has to cancel the sheet, even though 5000 ms exceed
  // the delay.
  for (const use of [() => press("c"), () => window.dispatchEvent(new WheelEvent("wheel"))]) {
    press("Control");
    use();
    act(() => void vi.advanceTimersByTime(5000));
    expect(showCheatSheet).toHaveBeenLastCalledWith(false);
    window.dispatchEvent(new KeyboardEvent("keyup", { key: "Control" }));
  }
});
