// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ResizableSplitPane } from "./ResizableSplitPane";
import { ResizableVerticalSplitPane } from "./ResizableVerticalSplitPane";

beforeEach(() => {
  // The divider captures the pointer at each press, and simulated presses have no real one.
  Element.prototype.setPointerCapture = () => {};
  // Nothing is laid out here. A height of 1000, less the 250 kept for the top pane, leaves the
  // bottom one at most 750.
  vi.spyOn(HTMLElement.prototype, "clientHeight", "get").mockReturnValue(1000);
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

/**
 * Mirrors the state of the rendered `Owner`. It's also the initial state, so a test has to set it
 * before rendering.
 */
const owner = { size: 300, isCollapsed: false };

function Owner({ vertical = false, ...props }: { vertical?: boolean; onDragCollapse?: () => void }) {
  const [size, setSize] = useState(owner.size);
  const [isCollapsed, setIsCollapsed] = useState(owner.isCollapsed);
  Object.assign(owner, { size, isCollapsed });
  const collapse = { isCollapsed, setIsCollapsed, handleCollapse: () => setIsCollapsed(!isCollapsed) };
  return vertical ? (
    <ResizableVerticalSplitPane
      top=""
      bottom=""
      bottomHeight={size}
      setBottomHeight={setSize}
      {...collapse}
    />
  ) : (
    <ResizableSplitPane left="" right="" leftWidth={size} setLeftWidth={setSize} {...collapse} {...props} />
  );
}

/** Presses the divider, moves through these distances, and lets go. */
function drag(...distances: number[]) {
  const divider = screen.getByRole("separator");
  const at = (distance: number) => ({ clientX: distance, clientY: distance, button: 0 });
  fireEvent.pointerDown(divider, at(0));
  for (const distance of distances) fireEvent.pointerMove(divider, at(distance));
  fireEvent.pointerUp(divider, at(distances.at(-1) ?? 0));
  return { ...owner };
}

test("a drag sizes the left pane, closes it far below its smallest width, and opens it again", () => {
  Object.assign(owner, { size: 300, isCollapsed: false });
  render(<Owner />);
  // 2 px are below the threshold of 3, so this counts as a click, like the press without movement
  // after it.
  expect(drag(2)).toEqual({ size: 300, isCollapsed: true });
  expect(drag()).toEqual({ size: 300, isCollapsed: false });
  expect(drag(40)).toEqual({ size: 340, isCollapsed: false });
  // 340 - 180 = 160 is below the minimum of 220 but above 220 - 90 = 130, so the pane stays open
  // at 220.
  expect(drag(-180)).toEqual({ size: 220, isCollapsed: false });
  expect(drag(2000)).toEqual({ size: 800, isCollapsed: false });
  // 800 - 700 = 100 closes the pane, but moving back to 800 - 500 = 300 in the same drag opens it
  // again.
  expect(drag(-700, -500)).toEqual({ size: 300, isCollapsed: false });
  expect(drag(-200)).toEqual({ size: 300, isCollapsed: true });
  // A closed pane only opens beyond the full minimum of 220.
  expect(drag(200)).toEqual({ size: 300, isCollapsed: true });
  expect(drag(260)).toEqual({ size: 260, isCollapsed: false });
  // 240 was the last open width in this drag, so it's kept for the next opening.
  expect(drag(-20, -200)).toEqual({ size: 240, isCollapsed: true });
});

test("a left pane that lies over the other one gives way to whoever goes on there", () => {
  Object.assign(owner, { size: 300, isCollapsed: false });
  render(<Owner />);
  const right = screen.getByRole("separator").nextElementSibling as Element;
  fireEvent.pointerDown(right);
  expect(owner.isCollapsed).toBe(false);
  screen.getByTestId("resizable-split-left-pane").style.position = "absolute";
  fireEvent.pointerDown(right);
  expect(owner.isCollapsed).toBe(true);
});

test("an owner that hides the left pane itself is asked to, once", () => {
  Object.assign(owner, { size: 300, isCollapsed: false });
  const onDragCollapse = vi.fn();
  render(<Owner onDragCollapse={onDragCollapse} />);
  // The first move gives 100, which calls the owner and ends the drag. The later moves and the
  // release then do nothing.
  expect(drag(-200, -220, -50)).toEqual({ size: 300, isCollapsed: false });
  expect(onDragCollapse).toHaveBeenCalledTimes(1);
});

test("a drag sizes the bottom pane, leaves room above it, and closes it at its strip", () => {
  Object.assign(owner, { size: 300, isCollapsed: false });
  render(<Owner vertical />);
  expect(drag(-100)).toEqual({ size: 400, isCollapsed: false });
  expect(drag(-900)).toEqual({ size: 750, isCollapsed: false });
  // 750 - 650 = 100 is still above the strip of 34, so the release raises it to the minimum of 150
  // instead of closing the pane.
  expect(drag(650)).toEqual({ size: 150, isCollapsed: false });
  expect(drag(140)).toEqual({ size: 150, isCollapsed: true });
  // A closed pane grows from its strip: 34 + 200 = 234.
  expect(drag(-200)).toEqual({ size: 234, isCollapsed: false });
  fireEvent.keyDown(window, { code: "Backquote", ctrlKey: true });
  expect(owner.isCollapsed).toBe(true);
  // A second toggle would open the pane, so it has to ignore the keys with Shift.
  fireEvent.keyDown(window, { code: "Backquote", ctrlKey: true, shiftKey: true });
  expect(owner.isCollapsed).toBe(true);
});
