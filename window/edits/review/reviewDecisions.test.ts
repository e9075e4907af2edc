import { expect, test } from "vitest";
import { countUndecidedLines, diffOf } from "./reviewDecisions";

test("comparisons of long files make room for later ones, and the latest is kept however long it is", () => {
  const compare = (snapshotId: string, length: number) =>
    diffOf({ snapshotId, filePath: "x", baselineContent: "", currentContent: "a".repeat(length) });
  const [first, second] = [compare("first", 4e6), compare("second", 4e6)];
  expect(compare("first", 4e6)).toBe(first);
  compare("third", 4e6);
  expect(compare("second", 4e6)).toBe(second);
  expect(compare("first", 4e6)).not.toBe(first);
  const longest = compare("longest", 12e6);
  expect(compare("longest", 12e6)).toBe(longest);
});

test("decisions on changes that are gone count for nothing", () => {
  const file = { snapshotId: "1", filePath: "x", baselineContent: "a\nb\n", currentContent: "A\nb\n" };
  expect(countUndecidedLines(file, { 7: true })).toEqual({ added: 1, removed: 1 });
  expect(countUndecidedLines(file, { 0: true })).toEqual({ added: 0, removed: 0 });
});
