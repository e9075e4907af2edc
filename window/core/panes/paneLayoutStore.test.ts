/*
 * Exercises the pane store through its public actions: splitting, the limit on panes, closing and
 * resizing. The tests share one store, so each starts from a reset to the single root pane.
 */
import { beforeEach, expect, test } from "vitest";
import { usePaneLayoutStore } from "./paneLayoutStore";
import type { PaneSplit } from "./paneTree";

const panes = usePaneLayoutStore.getState;
const rootSplit = () => panes().rootPane as PaneSplit;
beforeEach(() => panes().resetPanes());

test("a split puts the new pane second and gives it the focus", () => {
  const id = panes().splitPane("root", "vertical");
  expect(rootSplit()).toMatchObject({
    direction: "vertical",
    ratio: 0.5,
    first: { id: "root" },
    second: { id },
  });
  expect(panes().activePaneId).toBe(id);
  const number = (text = "") => Number(text.split("-").at(-1));
  // The new leaf takes its id before the split that holds it, so the split's number is one higher.
  expect(number(rootSplit().id)).toBe(number(id ?? "") + 1);
  expect(panes().splitPane("unknown", "vertical")).toBeNull();
});

test("there is room for eight panes", () => {
  // The reset leaves one pane, so seven splits make eight.
  for (let count = 1; count < 8; count++) expect(panes().splitPane("root", "horizontal")).not.toBeNull();
  const before = panes().rootPane;
  expect(panes().splitPane("root", "horizontal")).toBeNull();
  expect(panes().rootPane).toBe(before);
});

test("the focus of a closed pane goes to the first pane beside it", () => {
  const right = panes().splitPane("root", "vertical") as string;
  const below = panes().splitPane(right, "horizontal") as string;
  // The tree is now root beside a split of `right` and `below`. Closing root leaves that split as
  // the whole tree, and its first leaf, `right`, becomes active.
  expect(panes().getLeafIds()).toEqual(["root", right, below]);
  panes().setActivePane("root");
  panes().closePane("root");
  expect([panes().getLeafIds(), panes().activePaneId]).toEqual([[right, below], right]);
  panes().closePane(below);
  expect([panes().rootPane, panes().activePaneId]).toEqual([{ type: "leaf", id: right }, right]);
  panes().closePane(right);
  // The last pane can't be closed.
  expect(panes().getPaneCount()).toBe(1);
});

test("resizing keeps the ratio in bounds and leaves other nodes as they are", () => {
  panes().splitPane("root", "vertical");
  const { id, first } = rootSplit();
  for (const [asked, given] of [
    [0.05, 0.15],
    [0.95, 0.85],
    [0.3, 0.3],
  ] as const) {
    panes().resizePane(id, asked);
    expect(rootSplit().ratio).toBe(given);
  }
  // The same object, not just an equal one: only the resized split is copied.
  expect(rootSplit().first).toBe(first);
});
