/*
 * Checks which comparisons `diffOf` keeps and which changes `decisionOn` decides together. The
 * first test asks for the same texts again and looks at object identity, since a kept comparison
 * comes back as the same object. The others build small files, compare them and list, for each
 * undecided change, the numbers its decision would cover. A moved text shows as two or more
 * numbers in one decision, an independent change as its own number alone.
 */
import { describe, expect, test } from "vitest";
import { countUndecidedLines, decisionOn, diffOf, undecidedChanges } from "./reviewDecisions";

test("comparisons of long files make room for later ones, and the latest is kept however long it is", () => {
  // The baseline is empty, so a comparison counts towards the limit of 10 million characters with
  // exactly `length`.
  const compare = (snapshotId: string, length: number) =>
    diffOf({ snapshotId, filePath: "x", baselineContent: "", currentContent: "a".repeat(length) });
  const [first, second] = [compare("first", 4e6), compare("second", 4e6)];
  expect(compare("first", 4e6)).toBe(first);
  // The total rises to 12 million, so the oldest comparison, "first", is dropped and 8 million
  // remain.
  compare("third", 4e6);
  expect(compare("second", 4e6)).toBe(second);
  // This compares "first" anew, which again makes 12 million and pushes out "second", by now the
  // oldest.
  expect(compare("first", 4e6)).not.toBe(first);
  // At 12 million it's over the limit by itself: the others are dropped, but the loop stops at the
  // file just added.
  const longest = compare("longest", 12e6);
  expect(compare("longest", 12e6)).toBe(longest);
});

test("decisions on changes that are gone count for nothing", () => {
  // The one change, number 0, replaces "a" with "A"; "b" is the same in both texts.
  const file = { snapshotId: "1", filePath: "x", baselineContent: "a\nb\n", currentContent: "A\nb\n" };
  expect(countUndecidedLines(file, { 7: true })).toEqual({ added: 1, removed: 1 });
  expect(countUndecidedLines(file, { 0: true })).toEqual({ added: 0, removed: 0 });
});

describe("moved lines are taken back or accepted in all places at once", () => {
  const section =
    "## Food\n\nThe soup is on us. Bread costs a little.\n\nNobody has to cook. Whoever likes to may help.\n\n";
  // Change 0 adds the moved text near the top, change 1 rewords "We walk." and change 2 removes
  // the section from its old place.
  const decide = (moved: string, name = "a.md") => {
    const diff = diffOf({
      snapshotId: name + moved,
      filePath: name,
      baselineContent: `# Day\n\nWe walk.\n\nThen we eat.\n\nSome sing.\n\nMost sleep.\n\n${section}## End\n\nBye.\n`,
      currentContent: `# Day\n\n${moved}We all walk.\n\nThen we eat.\n\nSome sing.\n\nMost sleep.\n\n## End\n\nBye.\n`,
    });
    // Without decisions, every change is undecided and gets listed. Number-like keys come in
    // ascending order, so a decision on change 2 also reads "0,2".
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
    // One changed word is enough here to part the two places, while in "a.md" a whole added
    // sentence isn't.
    expect(decide(section.replace("little", "lot"), "a.ts")).toEqual(["0", "1", "2"]);
  });

  // Links can run through a third change: in the rows of one word, change 0 removes Tom and Lucy,
  // change 1 adds Lucy and change 2 adds Tom. Deciding on Lucy alone therefore takes in Tom's new
  // place too.
  test.each([
    {
      what: "rows that were sorted and corrected",
      before: "Adams;Joe;bass|Green;Tom;alto|Hill;Ann;alto|Green;Lucy;alto|Young;Lucy;bass",
      after: "Adams;Joe;Bass|Green;Lucy;Alto|Green;Tom;alto|Hill;Ann;alto|Young;Lucy;bass",
      decided: ["0,1", "0,1"],
    },
    {
      what: "rows of one word",
      before: "Tom|Lucy|Ann|Joe|Kim|Mia",
      after: "Ann|Joe|Kim|Lucy|Mia|Tom",
      decided: ["0,1,2", "0,1,2", "0,1,2"],
    },
    {
      what: "a sentence that was reworded",
      before: "We walk to the old mill after lunch.||Then we eat.||Some sing.",
      after: "Then we eat.||Some sing.||After lunch, we all walk to the mill.",
      decided: ["0,1", "0,1"],
    },
    {
      what: "a sentence without spaces",
      before: "昼食のあと、古い水車まで歩きます。||それから食べます。||歌う人もいます。",
      after: "それから食べます。||歌う人もいます。||昼食後、みんなで古い水車まで歩きます。",
      decided: ["0,1", "0,1"],
    },
    {
      what: "but not different rows that have most words in common",
      before:
        "Adams;Joe;Bass;yes;Bath|Green;Tom;Alto;yes;Bath|Hill;Ann;Alto;yes;Bath|Young;Lucy;Alto;yes;Bath",
      after: "Adams;Joe;Bass;yes;Bath|Brown;Kim;Alto;yes;Bath|Green;Tom;Alto;yes;Bath|Hill;Ann;Alto;yes;Bath",
      decided: ["0", "1"],
    },
  ])("$what", ({ what, before, after, decided }) => {
    // A "|" in the cases stands for a line end, so "||" leaves a blank line between two
    // paragraphs.
    const [baselineContent, currentContent] = [before, after].map(
      (text) => `${text.replaceAll("|", "\n")}\n`,
    );
    const diff = diffOf({ snapshotId: what, filePath: "a.txt", baselineContent, currentContent });
    const decisions = undecidedChanges(diff, {}).map((index) => Object.keys(decisionOn(diff, index, false)));
    expect(decisions.map((changes) => changes.join())).toEqual(decided);
  });
});
