/*
 * Sends values through toExactJson and fromExactJson and expects them back unchanged, including
 * records that resemble the format's own mark.
 */
import { expect, it } from "vitest";
import { fromExactJson, toExactJson } from "./exactJson";

it.each<[string, unknown]>([
  ["dates and bytes at any depth", { a: [{ at: new Date(5) }, new Uint8Array([0, 255])], b: null }],
  ["an invalid date", { at: new Date(Number.NaN) }],
  ["numbers without a JSON form", [Number.NaN, -Infinity]],
  ["a record that looks like our own mark", { args: { $is: ["date", 5], more: new Date(6) } }],
  ["nested marks", { $is: { $is: "x" } }],
  ["the order of fields", { b: 1, a: new Date(1), c: 2 }],
  ["nothing at all", null],
])("keeps %s", (_what, value) => {
  const read = fromExactJson(toExactJson(value));
  expect(read).toStrictEqual(value);
  // toStrictEqual ignores the order of fields, so comparing the plain JSON texts covers that.
  expect(JSON.stringify(read)).toBe(JSON.stringify(value));
});
