/*
 * Each row compares a later list with `[a, b]`. Applying the change to the old list has to rebuild
 * the later one exactly.
 */
import { expect, it } from "vitest";
import { changeOf, withChange } from "./listChange";

const said = (text: string, more = {}) => ({ role: "user", content: [{ type: "text", text }], ...more });

// The last column is `kept`, which is 0 if even the first item differs.
it.each([
  ["grew", [said("a"), said("b"), said("c")], 2],
  ["shrank", [said("a")], 1],
  ["changed deep inside", [said("a"), said("B")], 1],
  ["got a field", [said("a", { cached: true }), said("b")], 0],
  ["lost a part", [said("a"), { role: "user", content: [] }], 1],
])("sends only what follows the common beginning of a list that %s", (_how, now, kept) => {
  const before = [said("a"), said("b")];
  const change = changeOf(before, now);
  expect(change.kept).toBe(kept);
  expect(withChange(before, change)).toEqual(now);
});
