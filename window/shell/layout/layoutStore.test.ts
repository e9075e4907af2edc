// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { useLayoutStore } from "./layoutStore";
import { clampStoredSize, parseCollapsedByViewMode } from "./storedLayout";

// Text that doesn't parse, null and an array all leave both modes collapsed. In the last row 0
// isn't a boolean, so chat counts as collapsed, while a real false is kept.
test.each([
  [null, { chat: true, diff: true }],
  ["[1]", { chat: true, diff: true }],
  ["{", { chat: true, diff: true }],
  ['{"chat":false}', { chat: false, diff: true }],
  ['{"chat":0,"diff":false}', { chat: true, diff: false }],
])("reads the collapsed parts from %s", (text, collapsed) => {
  expect(parseCollapsedByViewMode(text)).toEqual(collapsed);
});

// The upper limit is the default of 800, and 900 gives the fallback of 250 rather than 800.
test.each([
  ["300", 300],
  ["900", 250],
  ["abc", 250],
  [null, 250],
])("reads a width of %s", (text, width) => {
  expect(clampStoredSize(text, 250, 250)).toBe(width);
});

test("the rail's button opens its panel and closes it, and the window remembers that", () => {
  const { selectTopPanel, setLeftWidth } = useLayoutStore.getState();
  // The folder panel is active from the start but collapsed, as nothing is stored yet, so this
  // first call opens it.
  selectTopPanel("folder");
  setLeftWidth(333);
  expect({ ...localStorage }).toEqual({
    sidebarCollapsed: '{"chat":false,"diff":true}',
    workspaceSidebarWidth: "333",
  });
  selectTopPanel("folder");
  expect(useLayoutStore.getState().topCollapsed.chat).toBe(true);
});
