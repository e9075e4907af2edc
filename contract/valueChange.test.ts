/*
 * Checks that a change found between two values turns the first into the second. The table runs
 * both functions one after the other, and the later tests cover equal values, shared parts and
 * changes that don't fit.
 */
import { expect, it } from "vitest";
import { applyChange, changeBetween } from "./valueChange";

const time = new Date("2026-01-02T03:04:05.678Z");

// The last case expects no particular form, only the right result. `JSON.parse` is needed there,
// since `__proto__` in an object literal would set the prototype instead of a field.
it.each<[string, unknown, unknown, unknown]>([
  ["text that grew", "Hel", "Hello", { append: "lo" }],
  ["text that was empty", "", "Hello", { set: "Hello" }],
  ["a date for its text", time.toISOString(), time, { set: time }],
  [
    "a field more, one less",
    { a: 1, b: 2 },
    { b: 2, c: null },
    { fields: { c: { set: null } }, without: ["a"] },
  ],
  ["a field in front", { b: 2 }, { a: 1, b: 2 }, { set: { a: 1, b: 2 } }],
  ["a record for a list", { a: [1] }, { a: { 0: 1 } }, { fields: { a: { set: { 0: 1 } } } }],
  ["a longer list", ["a", "b"], ["a", "b", "c"], { splice: { at: 2, removed: 0, inserted: ["c"] } }],
  ["an item in front", ["b", "c"], ["a", "b", "c"], { splice: { at: 0, removed: 0, inserted: ["a"] } }],
  ["an item from the middle", [1, 2, 3], [1, 3], { splice: { at: 1, removed: 1, inserted: [] } }],
  [
    "a changed item and a new one",
    [{ id: 1, text: "x" }, { id: 2 }],
    [{ id: 1, text: "xy" }, { id: 2 }, { id: 3 }],
    {
      items: [[0, { fields: { text: { append: "y" } } }]],
      splice: { at: 2, removed: 0, inserted: [{ id: 3 }] },
    },
  ],
  [
    "a field that is called __proto__",
    JSON.parse('{"a":1}'),
    JSON.parse('{"a":1,"__proto__":{"x":1}}'),
    undefined,
  ],
])("finds and applies %s", (_what, before, after, expected) => {
  const change = changeBetween(before, after);
  if (expected) expect(change).toEqual(expected);
  const result = applyChange(before, change ?? { fields: {} });
  expect(result).toStrictEqual(after);
  // `toStrictEqual` ignores the order of fields, but the JSON text shows it.
  expect(JSON.stringify(result)).toBe(JSON.stringify(after));
});

it("finds nothing between equal values, and shares what didn't change", () => {
  const before = { at: time, left: { deep: [1, { x: Number.NaN }] }, right: "r", gone: undefined };
  expect(changeBetween(before, structuredClone(before))).toBeUndefined();
  // `gone` holds undefined before and is missing after, which counts as equal.
  expect(changeBetween(before, { at: time, left: before.left, right: "r" })).toBeUndefined();
  const change = changeBetween(before, { ...before, right: "s" });
  // `toBe` demands the same object, not just an equal one.
  expect((applyChange(before, change ?? { set: 0 }) as typeof before).left).toBe(before.left);
});

it("refuses a change that was made for another value", () => {
  expect(() => applyChange(5, { append: "x" })).toThrow("doesn't fit");
  // A list is an object too, but it must not pass for a record.
  expect(() => applyChange([], { fields: { a: { set: 1 } } })).toThrow("doesn't fit");
});
