/*
 * Checks which side and height the account menu gets in a window 690 high.
 */
import { expect, test } from "vitest";
import { placeAccountMenu } from "./menuPlacement";

// Space below and above, less the margin: 138 and 500, 60 and 40, 548 and 88.
test.each([
  ["upwards where there is more room", { top: 512, bottom: 540 }, { dropsUp: true, maxHeight: 320 }],
  ["downwards with its least height", { top: 52, bottom: 618 }, { dropsUp: false, maxHeight: 96 }],
  ["downwards where it fits", { top: 100, bottom: 130 }, { dropsUp: false, maxHeight: 320 }],
])("the account menu opens %s", (_, trigger, placement) => {
  expect(placeAccountMenu(trigger, 690)).toEqual(placement);
});
