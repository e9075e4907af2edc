// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { placeCard } from "./InfoCard";

// The numbers are the canvas width, x and y. In the last row the card ends 16 above its node: 500
// - 20 - 16 - 100 = 364.
it.each([
  ["to the right", 1000, 300, 100, { left: 336, top: 50 }],
  ["to the left", 1000, 900, 100, { left: 584, top: 50 }],
  ["below, in a narrow pane", 500, 250, 100, { left: 110, top: 156 }],
  ["above, low in a narrow pane", 500, 250, 500, { left: 110, top: 364 }],
])("the card leaves its node free: %s", (_, canvasWidth, x, y, place) => {
  expect(placeCard({ nodeId: "a", x, y, radius: 20, canvasWidth, canvasHeight: 600 }, 100)).toEqual(place);
});
