/*
 * Checks where a 200 by 100 surface opens in an 800 by 600 window.
 */
import { expect, test } from "vitest";
import { placeAtAnchor } from "./placeAtAnchor";

const rect = (left: number, top: number) =>
  ({ left, top, right: left + 40, bottom: top + 20 }) as unknown as DOMRect;
const size = { width: 200, height: 100 };
const window = { width: 800, height: 600 };

// In the corner, 750 + 200 is over 800, so x is 800 - 200 - 8 = 592, and y is 570 - 100 - 2 = 468.
test.each([
  ["under the anchor, at its left edge", rect(100, 50), "start", { x: 100, y: 72 }],
  ["under the anchor, at its right edge", rect(300, 50), "end", { x: 140, y: 72 }],
  ["upwards and to the left in the corner", rect(750, 570), "start", { x: 592, y: 468 }],
  ["inside the window at the left edge", rect(10, 50), "end", { x: 8, y: 72 }],
] as const)("opens %s", (_, anchor, align, place) => {
  expect(placeAtAnchor(anchor, align, size, window)).toEqual(place);
});
