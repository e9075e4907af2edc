// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from "vitest";
import { clampStoredSize, parseCollapsedByViewMode } from "./storedLayout";

beforeEach(() => {
  localStorage.clear();
  vi.resetModules();
});

test.each([
  [null, { chat: true, diff: true }],
  ["[1]", { chat: true, diff: true }],
  ["{", { chat: true, diff: true }],
  ['{"chat":false}', { chat: false, diff: true }],
  ['{"chat":0,"diff":false}', { chat: true, diff: false }],
])("reads the collapsed parts from %s", (text, collapsed) => {
  expect(parseCollapsedByViewMode(text)).toEqual(collapsed);
});

test.each([
  ["300", 300],
  ["900", 250],
  ["abc", 250],
  [null, 250],
])("reads a width of %s", (text, width) => {
  expect(clampStoredSize(text, 250, 250)).toBe(width);
});

test("the rail's button opens its panel and closes it, each view mode for itself, also after a restart", async () => {
  const open = async () => (await import("./layoutStore")).useLayoutStore.getState;
  const layout = await open();
  layout().selectTopPanel("folder");
  layout().setLeftWidth(333);
  expect(layout().topCollapsed).toEqual({ chat: false, diff: true });
  vi.resetModules();
  const again = await open();
  expect(again()).toMatchObject({ leftWidth: 333, topCollapsed: { chat: false, diff: true } });
  again().selectTopPanel("folder");
  expect(again().topCollapsed.chat).toBe(true);
});
