/*
 * Checks a nested layout as CSS and in the pixels of a sample area. The boxes hold left, top,
 * right and bottom edges, so a gap or an overlap would show as edges that differ between
 * neighbours.
 */
import { expect, test } from "vitest";
import type { PaneNode } from "../../core";
import { layoutSplitTree, rectStyle } from "./splitTreeLayout";

const leaf = (id: string): PaneNode => ({ type: "leaf", id });
/**
 * The id comes from direction and ratio, so splits in one tree must differ in one of them.
 */
const split = (
  direction: "vertical" | "horizontal",
  ratio: number,
  first: PaneNode,
  second: PaneNode,
): PaneNode => ({
  type: "split",
  id: `${direction} ${ratio}`,
  direction,
  ratio,
  first,
  second,
});

test("panes and dividers fill the area without a gap, also in nested splits", () => {
  const tree = split("vertical", 0.5, leaf("a"), split("horizontal", 0.25, leaf("b"), leaf("c")));
  const { leaves, dividers } = layoutSplitTree(tree);
  // The fallback only satisfies the type. A divider's bounds wouldn't match the expected style.
  expect(rectStyle(leaves.get("a") ?? dividers[0].bounds)).toEqual({
    left: "0px",
    top: "0px",
    width: "calc(50% + -4px)",
    height: "100%",
  });
  const inPixels = { width: 1000, height: 800 };
  const box = (rect: (typeof dividers)[number]["bounds"]) => {
    const px = (length: { pct: number; px: number }, size: number) => length.pct * size + length.px;
    const [left, top] = [px(rect.left, inPixels.width), px(rect.top, inPixels.height)];
    return [left, top, left + px(rect.width, inPixels.width), top + px(rect.height, inPixels.height)];
  };
  // The inner line lies at 0.25 of 800, which is 200. Each side gives up 4 px, hence 196 and 204.
  expect([...leaves.values()].map(box)).toEqual([
    [0, 0, 496, 800],
    [504, 0, 1000, 196],
    [504, 204, 1000, 800],
  ]);
  expect(dividers.map(({ bounds }) => box(bounds))).toEqual([
    [496, 0, 504, 800],
    [504, 196, 1000, 204],
  ]);
});
