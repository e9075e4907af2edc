/*
 * Checks the pure functions behind the edit view with plain data, without rendering a component.
 * The expected values spell out rules that are easy to break, such as line numbers on both sides
 * of a diff, the width of a shortened path and the precedence of a failure over the user's tab.
 */
import { expect, test } from "vitest";
import { chooseTabs } from "./blockTabs";
import { buildMergeRetryPrompt } from "./buildMergeRetryPrompt";
import { groupMergeErrors } from "./mergeErrors";
import { placeCard } from "./placeCard";
import { shortenPath } from "./shortenPath";
import { buildSideBySideRows } from "./sideBySideRows";

/**
 * Holds two changes: a removal directly followed by an addition counts as one, with index 0, and
 * the lone removal of "gone" has index 1.
 */
const parts = [
  { value: "a\nb\n" },
  { value: "old\n", removed: true },
  { value: "new\nmore\n", added: true },
  { value: "c\n" },
  { value: "gone\n", removed: true },
  { value: "d\n" },
];

test("the left side leaves open changes out, the right side takes them in, and both count their own lines", () => {
  const sides = (decisions: Record<number, boolean>) =>
    buildSideBySideRows(parts, decisions).rows.map((row) => [
      row.leftLineStart,
      row.leftData,
      row.rightLineStart,
      row.rightData,
    ]);
  expect(sides({})).toEqual([
    [1, "a\nb\n", 1, "a\nb\n"],
    [3, "old\n", 3, "new\nmore\n"],
    [4, "c\n", 5, "c\n"],
    [5, "gone\n", -1, null],
    [6, "d\n", 6, "d\n"],
  ]);
  expect(sides({ 0: true, 1: true }).slice(1)).toEqual([
    [3, "new\nmore\n", 3, "new\nmore\n"],
    [5, "c\n", 5, "c\n"],
    [-1, null, -1, null],
    [6, "d\n", 6, "d\n"],
  ]);
  expect(sides({ 0: false, 1: false })[3]).toEqual([5, "gone\n", 5, "gone\n"]);
});

test.each([
  [25, "assets/templates/page.txt"],
  [22, "assets/templ.../page.txt"],
  [20, "assets/tem.../page.txt"],
  [12, "as.../page.txt"],
  [10, ".../page.txt"],
])("with room for %i characters a path reads %s", (room, shown) => {
  // The three dots count as one character of the room: "assets/templ" takes 12, the dots 1 and
  // "/page.txt" 9, which makes 22. The file name itself is kept whole even when there is room for
  // only 2.
  expect(shortenPath("assets/templates/page.txt", room)).toBe(shown);
  expect(shortenPath("page.txt", 2)).toBe("page.txt");
});

test("the cards of a deck peep out less the further they lie from the open one", () => {
  // Card 0 is the open one and is skipped. The left margin grows by 35 for the first card behind
  // it and by only 27 for the next.
  const [, second, third] = [0, 1, 2].map((card) => placeCard(card, 3, 0));
  expect(second).toMatchObject({ widthShortening: 62, heightShortening: 30, leftMargin: 35, zIndex: 98 });
  expect(third).toMatchObject({ widthShortening: 62, heightShortening: 53, leftMargin: 62, zIndex: 96 });
});

test("a file shows what its state makes worth a look, unless the user chose; a failure always shows", () => {
  const blocks = (state: "merging" | "done" | "error") => [
    { filename: "a", state },
    { filename: "b", state },
  ];
  // File "a" was chosen by the user but has no tab yet, and it stays out of the result rather than
  // getting a default.
  expect(chooseTabs(blocks("merging"), {}, new Set(["a"]), false)).toEqual({ b: "merged" });
  expect(chooseTabs(blocks("done"), { a: "raw" }, new Set(["a"]), false)).toEqual({ a: "raw", b: "diff" });
  expect(chooseTabs(blocks("error"), { a: "merged", b: "diff" }, new Set(["a"]), false)).toEqual({
    a: "raw",
    b: "raw",
  });
});

test("failed edits are told by kind, to the user and to the model", () => {
  const error = (searchString?: string, errorType = "NO_MATCH") => ({ errorType, searchString });
  const pairs = ["let A = 1", "b", "let a = 2"].map((search) => ({ search, replace: "" }));
  // The pair numbers count from 1 and come out in ascending order, although the error for pair 3
  // is listed first. "a = 2" is found as a part of "let a = 2", and an error without a search text
  // belongs to no pair.
  expect(groupMergeErrors([error("a = 2"), error("A = 1"), error(undefined, "other")], pairs)).toEqual([
    { type: "NO_MATCH", pairNumbers: [1, 3] },
    { type: "other", pairNumbers: [] },
  ]);
  // The text "$& text" has to arrive unchanged. It would be altered if the prompt were filled in
  // with `String.replace`, where `$&` stands for the match. The second error has a type without
  // feedback, so it counts in the chat message but adds no item.
  const { retryMessage, promptAppendMessage } = buildMergeRetryPrompt([
    { filename: "a.ts", errors: [error("$& text"), error("x", "No pairs")] },
    { filename: "fine.ts", errors: [] },
  ]);
  expect(retryMessage).toContain("to fix 2 merge errors");
  expect(promptAppendMessage).toContain("a.ts had these issues in the SEARCH-REPLACE output.\n\t - ");
  expect(promptAppendMessage.match(/\t - /g)).toHaveLength(1);
  expect(promptAppendMessage).toContain("$& text");
  expect(promptAppendMessage).not.toContain("fine.ts");
});
