/*
 * Checks the helpers behind the edit rows with small hand-made inputs: reading a stored
 * explanation, grouping the ranges that the editor reports, building a preview, and choosing which
 * rows are expanded. The helpers are called directly, so nothing is rendered and no state is
 * shared.
 */
import { expect, test } from "vitest";
import { parseChangeExplanations } from "./changeExplanations";
import { groupChanges } from "./changeGroups";
import { expansionOf } from "./expandedFiles";
import { excerptOf } from "./historicalTexts";

test.each([
  [
    "CHANGE: Renames x\nwhy THE change: clearer CHANGE: Sorts",
    [{ change: "Renames x", why: "clearer" }, { change: "Sorts" }],
  ],
  ["All in one", [{ change: "All in one" }]],
  ["Why the changes: no marker", [{ change: "Why the changes: no marker" }]],
  [{ a: 1 }, [{ change: '{"a":1}' }]],
  [null, []],
])("reads the explanation %j", (text, entries) => {
  expect(parseChangeExplanations(text)).toEqual(entries);
});

test("changes that the editor shows as one count as one", () => {
  const before = "a\nb\nc\nd\ne\n";
  const after = "A\nb\nC\nd\nE\n";
  expect(
    groupChanges(before, after, [
      { startLine: 1, endLine: 2 },
      { startLine: 3, endLine: 3 },
    ]),
  ).toEqual([
    { startLine: 1, endLine: 3, indices: [0, 1] },
    { startLine: 5, endLine: 5, indices: [2] },
  ]);
  expect(groupChanges("", after, [{ startLine: 1, endLine: 5 }])).toEqual([]);
});

test("an answered edit shows only what was accepted as new", () => {
  const parts = [
    { value: "a\n", removed: true },
    { value: "b\n", added: true },
    { value: "  c\n", oldValue: "c\n" },
    { value: "d\n", added: true },
  ];
  expect(excerptOf(parts)).toMatchObject({ original: "a\nc\n", modified: "b\n  c\nd\n" });
  // Keys count changes, not parts: 0 replaces a by b, 1 adds d. The re-indented c takes no key and
  // shows its new indentation either way.
  expect(excerptOf(parts, { 1: true })).toMatchObject({ original: "a\nc\n", modified: "a\n  c\nd\n" });
});

test("a preview holds the lines around the changes with their own numbers, of older chats too", () => {
  const far = Array.from({ length: 20 }, (_, line) => `${line + 1}\n`).join("");
  const change = [
    { value: "x\n", removed: true },
    { value: "y\n", added: true },
  ];
  const { modified, modifiedNumbers } = excerptOf([{ value: far }, ...change, { value: far }, ...change]);
  expect(modified).toBe("18\n19\n20\ny\n1\n2\n3\n⋯\n18\n19\n20\ny\n");
  expect(modifiedNumbers).toEqual([18, 19, 20, 21, 22, 23, 24, undefined, 39, 40, 41, 42]);
  const old = [{ text: "a\n" }, { content: "b\n", added: true }] as unknown as Parameters<
    typeof excerptOf
  >[0];
  expect(excerptOf(old).modified).toBe("a\nb\n");
});

test("a row without an entry of its own takes that of its file", () => {
  const diff = (filepath: string, toolCallId?: string) => ({
    diffId: { chatId: "c", messageId: "m", filepath, toolCallId },
    fileEditDescription: "",
    rawSearchReplaceText: "",
    status: "done" as const,
  });
  // `a::1` keeps its own false, `a::2` takes the true of its file, and b has neither, so the last
  // argument decides.
  expect(expansionOf([diff("a", "1"), diff("a", "2"), diff("b")], { "a::1": false, a: true }, false)).toEqual(
    {
      "a::1": false,
      "a::2": true,
      b: false,
    },
  );
});
