/*
 * Checks the order and depth of the rows from `orderTaskTree`, each written as id plus depth.
 */
import { expect, it } from "vitest";
import type { DagTask } from "../../../contract";
import { orderTaskTree } from "./taskTree";

// In the second case b and c both have a chain of 1, so d goes under b, which comes first in the
// map.
it.each<[Record<string, string[]>, string]>([
  [{ a: [], b: ["a"], c: ["a", "b"], d: ["a", "gone"] }, "a0 b1 c2 d1"],
  [{ d: ["c", "b"], a: [], b: ["a"], c: ["a"] }, "a0 b1 d2 c1"],
  [{ a: ["b"], b: ["a"] }, "a0 b1"],
])("puts each task once under its longest chain (%#)", (dependencies, rows) => {
  const tasks = new Map(
    Object.entries(dependencies).map(([id, dependencies]) => [id, { id, dependencies } as DagTask]),
  );
  expect(
    orderTaskTree(tasks)
      .map(({ task, depth }) => task.id + depth)
      .join(" "),
  ).toBe(rows);
});
