/*
 * Checks the limits of readSeconds and that 120,000 becomes 120.
 */
import { expect, it } from "vitest";
import { readSeconds } from "./readSeconds";

it("takes only numbers for milliseconds that nobody means as seconds", () => {
  expect([90, 7200, 120_000, 0].map(readSeconds)).toEqual([90, 3600, 120, 1]);
});
