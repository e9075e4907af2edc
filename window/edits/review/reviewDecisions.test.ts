import { describe, expect, test } from "vitest";
import { countUndecidedLines, decisionOn, diffOf, undecidedChanges } from "./reviewDecisions";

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

describe("moved lines are taken back or accepted in all places at once", () => {
  const section =
    "## Food\n\nThe soup is on us. Bread costs a little.\n\nNobody has to cook. Whoever likes to may help.\n\n";
  const decide = (moved: string, name = "a.md") => {
    const diff = diffOf({
      snapshotId: name + moved,
      filePath: name,
      baselineContent: `# Day\n\nWe walk.\n\nThen we eat.\n\nSome sing.\n\nMost sleep.\n\n${section}## End\n\nBye.\n`,
      currentContent: `# Day\n\n${moved}We all walk.\n\nThen we eat.\n\nSome sing.\n\nMost sleep.\n\n## End\n\nBye.\n`,
    });
    return undecidedChanges(diff, {}).map((index) => Object.keys(decisionOn(diff, index, false)).join());
  };

  test.each([
    ["and left as they were", section, ["0,2", "1", "0,2"]],
    ["and got a sentence", section.replace("little.", "little. It is dark."), ["0,2", "1", "0,2"]],
    ["and got a paragraph", section.replace("little.", "little.\n\nIt is dark."), ["0,2", "1", "0,2"]],
    ["and were split", section.replace("us. Bread", "us.\n\nBread"), ["0,2", "1", "0,2"]],
    [
      "and became items with labels",
      "- **Soup:** The soup is on us\n- **Help:** Whoever likes to may help\n\n",
      ["0,2", "1", "0,2"],
    ],
    ["and lost a sentence", section.replace("The soup is on us. ", ""), ["0,2", "1", "0,2"]],
  ])("%s", (_, moved, decided) => {
    expect(decide(moved)).toEqual(decided);
  });

  test("but in code only if they were left as they were, since many lines of it are alike", () => {
    expect(decide(section, "a.ts")).toEqual(["0,2", "1", "0,2"]);
    expect(decide(section.replace("little", "lot"), "a.ts")).toEqual(["0", "1", "2"]);
  });
});
