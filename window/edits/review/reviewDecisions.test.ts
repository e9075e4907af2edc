import { expect, test } from "vitest";
import { countUndecidedLines, decisionOn, diffOf } from "./reviewDecisions";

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

test("moved lines are taken back or accepted in both places at once", () => {
  const section = "## Food\n\nThe soup is on us.\n\n";
  const diff = diffOf({
    snapshotId: "1",
    filePath: "a.md",
    baselineContent: `# Day\n\nWe walk.\n\nThen we eat.\n\nSome sing.\n\nMost sleep.\n\n${section}## End\n\nBye.\n`,
    currentContent: `# Day\n\n${section}We all walk.\n\nThen we eat.\n\nSome sing.\n\nMost sleep.\n\n## End\n\nBye.\n`,
  });
  const moved = [0, 1, 2].map((index) => Object.keys(decisionOn(diff, index, false)).length);
  expect(moved).toEqual([2, 1, 2]);
});
