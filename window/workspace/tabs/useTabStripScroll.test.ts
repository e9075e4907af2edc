// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { measureStrip } from "./useTabStripScroll";

// With 200 of 1000 pixels visible the bar is 200 / 1000 * 200 = 40 wide; with 5000 the computed 8
// is raised to 30.
test.each([
  [{ clientWidth: 200, scrollWidth: 1000, scrollLeft: 500 }, [true, 40, 100]],
  [{ clientWidth: 200, scrollWidth: 5000, scrollLeft: 0 }, [true, 30, 0]],
  [{ clientWidth: 200, scrollWidth: 200, scrollLeft: 0 }, [false, 200, 0]],
])("the bar below %o", (strip, bar) => {
  const { isOverflowing, scrollbarWidth, scrollbarLeft } = measureStrip(strip);
  expect([isOverflowing, scrollbarWidth, scrollbarLeft]).toEqual(bar);
});
