/*
 * Checks that a diff loses nothing: two texts become parts, decisions by change number say which
 * changes to accept, and merging must give back the old text, the new one or the exact mix. Parts
 * without their far lines are first completed from the file's text, which must fit the decisions.
 * Hand-written parts then test merging and counting without the diff.
 */
import { expect, test } from "vitest";
import { countChanges, type DiffPart, decideAll, mergeDiffParts } from "../../../contract/diffParts";
import { diffTexts, linesOf } from "../../../contract/diffTexts";
import { countDiffLineChanges } from "./countDiffLineChanges";
import { completeParts, partsOfChange } from "./omittedLines";

const texts = {
  plain: ["a\nb\nc\n", "a\nB\nc\nd\n"],
  "indented by a wrapper": ["x = 1\nrun()\nstop()\n", "x = 1\nif x:\n    run()\n    stop()\n"],
  "only indented": ["a()\nb()\n", "  a()\n  b()\n"],
  "without a last line break": ["a\nb", "a\nb\nc"],
  "with a byte order mark and CRLF": ["\uFEFFa\r\nb\r\n", "a\r\nc\r\nb\r\n"],
  "of a new file": ["", "a\nb\n"],
  "of an emptied file": ["a\nb\n", ""],
  "with other line ends": ["a\r\nb\r\n", "a\nb\nc\n"],
};

test.each(Object.entries(texts))(
  "a text %s is exact when all or nothing is accepted",
  (_what, [before, after]) => {
    const parts = diffTexts(before, after);
    expect(countChanges(parts)).toBeGreaterThan(0);
    expect(mergeDiffParts(parts, {})).toBe(before);
    // With `true` as third argument, undecided changes count as accepted, so this checks that
    // explicit refusals still win.
    expect(mergeDiffParts(parts, decideAll(parts, false), true)).toBe(before);
    expect(mergeDiffParts(parts, decideAll(parts, true))).toBe(after);
  },
);

test("any two texts can be told from their parts, and partial decisions never join lines", () => {
  // The fixed seed gives the same texts on every run, so a failure can be repeated.
  let seed = 7;
  const random = (below: number) => {
    // The mask keeps the seed from being negative, so the remainder lies between 0 and `below -
    // 1`.
    seed = (seed * 1103515245 + 12345) & 0x7fffffff;
    return seed % below;
  };
  // Up to six lines, each with at most two spaces and one letter, so that many lines are equal or
  // differ only in their indentation. The last line break is there only sometimes.
  const text = () =>
    Array.from({ length: random(7) }, () => " ".repeat(random(3)) + "abcd"[random(4)]).join("\n") +
    "\n".repeat(random(2));
  for (let round = 0; round < 3000; round++) {
    const [before, after] = [text(), text()];
    const parts = diffTexts(before, after);
    expect(mergeDiffParts(parts, {})).toBe(before);
    expect(mergeDiffParts(parts, decideAll(parts, true))).toBe(after);
    const some = Object.fromEntries(
      Array.from({ length: countChanges(parts) }, (_, index) => [index, random(2) > 0]),
    );
    // Each line has one letter at most, so two characters after trimming would mean that two lines
    // were joined.
    for (const line of linesOf(mergeDiffParts(parts, some))) expect(line.trim().length).toBeLessThan(2);
  }
});

test("lines that only moved in or out belong to a change, and go back with it", () => {
  const before = "def f(n):\n    total = 1\n    save()\n    return total\n";
  const after = "def f(n):\n    total = 2\n    save()\n    if n:\n        return total\n";
  const parts = diffTexts(before, after);
  // Change 0 is the new total, and change 1 is the added condition with the indented `return`.
  // Refusing 1 must also restore the old indentation.
  expect(mergeDiffParts(parts, { 0: true, 1: false })).toBe(before.replace("1", "2"));
  expect(countDiffLineChanges(diffTexts("a\n  b\nc\n", "a\nb\nd\n"))).toEqual({ added: 2, removed: 2 });
});

test("an edit keeps only the lines near its changes, and finds the others in its file", () => {
  const lines = (count: number) => Array.from({ length: count }, (_, line) => `line ${line + 1}\n`).join("");
  const [before, first, second] = [lines(100), "line 40\n", "line 80\n"];
  const after = before.replace(first, "forty\nmore\n").replace(second, "");
  const parts = partsOfChange({ line: 1, before, after });
  // Three lines on each side of both changes and the changed lines themselves make 123 characters,
  // of nearly 800 in the file.
  expect(parts.map(({ value }) => value).join("").length).toBeLessThan(150);
  expect(mergeDiffParts(completeParts(parts, {}, before) ?? [], { 1: true })).toBe(
    before.replace(second, ""),
  );
  const all = { 0: true, 1: true };
  const beside = after.replace("line 10\n", "others\n");
  expect(mergeDiffParts(completeParts(parts, all, beside) ?? [], {})).toBe(
    before.replace("line 10\n", "others\n"),
  );
  expect(completeParts(parts, all, `moved\n${after}`)).toBeUndefined();
  expect(completeParts(parts, {}, after)).toBeUndefined();
});

test("a reworded paragraph stands beside its own former text, also if a blank line above was deleted", () => {
  const paragraphs = [
    "In spring we count the birds.",
    "Each team takes one hill.",
    "The list goes to the museum.",
  ];
  const before = `# Birds\n\n${paragraphs.join("\n\n")}\n`;
  const after = before
    .replace("\n\n", "\n")
    .replace("count the", "count all")
    .replace("takes one", "has one")
    .replace("the museum", "our museum");
  const parts = diffTexts(before, after);
  // The deleted blank line and the first paragraph are changes 0 and 1, so refusing 2 takes back
  // the second paragraph alone.
  expect(mergeDiffParts(parts, { 2: false }, true)).toBe(after.replace("has one", "takes one"));
});

const [A, B, C, D, E] = ["A\n", "B\n", "C\n", "D\n", "E\n"].map((value) => ({ value }));
const removed = (part: DiffPart) => ({ ...part, removed: true });
const added = (part: DiffPart) => ({ ...part, added: true });

// An undecided change keeps its removed line and drops its added one. The unchanged D separates
// two changes, and a decision for a missing number has no effect.
test.each([
  ["nothing", [A, removed(B), added(C), D], {}, "A\nB\nD\n"],
  ["a replacement", [A, removed(B), added(C), D], { 0: true }, "A\nC\nD\n"],
  ["an addition after a removal", [removed(B), D, added(E)], { 1: true }, "B\nD\nE\n"],
  ["a change that isn't there", [A, added(B)], { 7: true }, "A\n"],
])("accepting %s", (_what, parts, decisions, text) => {
  expect(mergeDiffParts(parts, decisions)).toBe(text);
});

test("counts the lines of all changes, or of those accepted", () => {
  // The values are empty because a part's `count` takes precedence over its text.
  const parts = [
    { value: "", removed: true, count: 2 },
    { value: "", added: true, count: 3 },
    { value: "x" },
    { value: "", added: true, count: 1 },
  ];
  expect(countDiffLineChanges(parts)).toEqual({ added: 4, removed: 2 });
  // Any decision excludes the undecided changes, so the last part's line is missing here: 3 added
  // instead of 3 + 1.
  expect(countDiffLineChanges(parts, { 0: true })).toEqual({ added: 3, removed: 2 });
});
