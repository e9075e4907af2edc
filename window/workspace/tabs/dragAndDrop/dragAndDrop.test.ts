// @vitest-environment happy-dom
import { expect, test } from "vitest";
import type { Tab, TabGroup } from "../../../chat";
import { findDropTarget, resolveTabDropTarget, type TabDropTarget } from "./dropTargets";
import { readTabDragPayload } from "./tabDragPayload";
import { placeOfDroppedTab } from "./tabMoves";

/** An element that takes up this part of the strip. */
function place(attribute: string, id: string, left: number, right: number, inside?: Element): Element {
  // The test DOM does no layout, so each element reports a fixed rectangle. Only its horizontal
  // extent matters, as these tests use the "x" axis.
  const element = document.createElement("div");
  element.setAttribute(attribute, id);
  element.getBoundingClientRect = () => new DOMRect(left, 0, right - left, 20);
  inside?.append(element);
  return element;
}

/**
 * An entry is "id" or "id:groupId": "second:g2" becomes the tab "second" in the group "g2", and
 * "loose" gets no `groupId` at all.
 */
const tabs = (...tabList: string[]): Tab[] =>
  tabList.map((entry) => {
    const [id, groupId] = entry.split(":");
    return {
      id,
      title: id,
      type: "chat",
      createdAt: 0,
      updatedAt: 0,
      isActive: true,
      ...(groupId && { groupId }),
    };
  });
const group = (id: string, position: number): TabGroup => ({
  id,
  name: id,
  color: "#FF6B6B",
  isCollapsed: false,
  position,
  createdAt: 0,
});

// The gap runs from 100 to 120. At 104 the pointer is 4 from "a" and 16 from "b", so "a" wins; at
// 116 it's the other way round. Outside both tabs, the outer side of the nearest one is expected.
test.each([
  [-5, "a", "left"],
  [10, "a", "left"],
  [90, "a", "right"],
  [104, "a", "right"],
  [116, "b", "left"],
  [500, "b", "right"],
])("a pointer at %i points to the side of the nearest tab", (coordinate, id, position) => {
  // The later tab comes first, so the result depends on sorting by position.
  const faces = [place("data-tab-id", "b", 120, 220), place("data-tab-id", "a", 0, 100)];
  expect(findDropTarget(faces, "data-tab-id", coordinate, "x")).toEqual({ id, position });
});

test("over the strip a tab goes beside tabs, behind the last group, or behind everything", () => {
  const strip = document.createElement("div");
  const holder = place("data-group-id", "g", 100, 300, strip);
  place("data-tab-id", "loose", 0, 100, strip);
  place("data-tab-id", "inside", 100, 200, holder);
  const aim = (coordinate: number) =>
    resolveTabDropTarget(strip, { id: "dragged", type: "tab" }, coordinate, "x");
  expect(aim(20)).toEqual({ type: "tab", id: "loose", position: "left" });
  // 250 is behind the last tab, which ends at 200, but still within the group, which ends at 300.
  // 400 is behind both.
  expect(aim(250)).toEqual({ type: "end", groupId: "g" });
  expect(aim(400)).toEqual({ type: "end", groupId: null });
  // The only group is the dragged one, so nothing is left to aim at.
  expect(resolveTabDropTarget(strip, { id: "g", type: "group" }, 250, "x")).toBeNull();
});

// The expected order is first, second, loose, other. The right side of "second" is therefore index
// 2, and "empty" also gets 2, since two tabs stand in the groups before it.
test("a dropped tab's place counts the groups first", () => {
  const strip = {
    tabs: tabs("loose", "second:g2", "first:g1", "other"),
    groups: [group("g1", 0), group("g2", 1), group("empty", 2)],
  };
  const places: [TabDropTarget, { index: number; groupId: string | null }][] = [
    [
      { type: "tab", id: "second", position: "right" },
      { index: 2, groupId: "g2" },
    ],
    [
      { type: "tab", id: "other", position: "left" },
      { index: 3, groupId: null },
    ],
    [
      { type: "end", groupId: "g1" },
      { index: 1, groupId: "g1" },
    ],
    [
      { type: "group", id: "empty", position: "left" },
      { index: 2, groupId: "empty" },
    ],
    [
      { type: "end", groupId: null },
      { index: 4, groupId: null },
    ],
  ];
  for (const [target, expected] of places) expect(placeOfDroppedTab(strip, target)).toEqual(expected);
});

// Broken JSON such as a lone brace throws and is caught. The last two cases parse, but a numeric
// id or an unknown type is rejected.
test.each(["", "{", '{"id":1,"type":"tab"}', '{"id":"a","type":"file"}'])(
  "a drag of %s carries no tab",
  (text) => {
    expect(readTabDragPayload({ getData: () => text })).toBeNull();
  },
);
