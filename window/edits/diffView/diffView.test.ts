/*
 * Checks how a diff becomes blocks of lines and how a single line becomes HTML. The block tests
 * use numbered lines, so a wrong number or gap shows in the expected values. The long-line test
 * feeds the marks from markWords into shownLineHtml, which holds both to the same character
 * positions.
 */
import { expect, test } from "vitest";
import { diffTexts } from "../../../contract/diffTexts";
import { buildDiffBlocks } from "./diffBlocks";
import { lineHtml } from "./lineHtml";
import { markWords } from "./markWords";
import { shownLineHtml } from "./shownLineHtml";

const numbered = (count: number) => Array.from({ length: count }, (_, line) => `line ${line + 1}\n`).join("");

test("unchanged lines far from a change are folded away, and every line keeps its numbers", () => {
  const before = numbered(30);
  const after = before.replace("line 10\n", "line ten\nnew\n").replace("line 30\n", "");
  const blocks = buildDiffBlocks([{ oldStart: 1, newStart: 1, parts: diffTexts(before, after) }]);
  expect(blocks.map((block) => (block.kind === "gap" ? `gap ${block.count}` : block.kind))).toEqual([
    "gap 6",
    "context",
    "change",
    "context",
    "gap 13",
    "context",
    "change",
  ]);
  expect(blocks[2]).toMatchObject({
    index: 0,
    removed: [{ text: "line 10", oldNumber: 10 }],
    added: [
      { text: "line ten", newNumber: 10 },
      { text: "new", newNumber: 11 },
    ],
  });
  expect(blocks[6]).toMatchObject({ index: 1, removed: [{ oldNumber: 30 }], added: [] });
});

test("in a new file, the lines around a change are added ones too, and none is folded away", () => {
  const [before, after] = [numbered(30), numbered(30).replace("line 10\n", "")];
  const hunk = { oldStart: 1, newStart: 1, parts: diffTexts(before, after) };
  const blocks = buildDiffBlocks([hunk], true);
  expect(blocks).toMatchObject([
    { kind: "change", index: null, removed: [], added: { length: 9 } },
    { kind: "change", index: 0, removed: [{ text: "line 10" }], added: [] },
    { kind: "change", index: null, removed: [], added: { length: 20 } },
  ]);
});

test("parts of a file that a patch leaves out are gaps without lines", () => {
  // The part only adds, so the old number is still 5 after the first hunk. The second gap is
  // therefore 9 - 5 = 4 lines long.
  const parts = [{ value: "a\n", added: true }];
  const blocks = buildDiffBlocks([
    { oldStart: 5, newStart: 5, parts },
    { oldStart: 9, newStart: 10, parts },
  ]);
  expect(blocks.map(({ kind }) => kind)).toEqual(["gap", "change", "gap", "change"]);
  expect(blocks[2]).toMatchObject({ count: 4, lines: [] });
});

test("code is escaped, and changed words are marked across colours", () => {
  const [, [marks]] = markWords(["const a = <b>;"], ["const a = <cc>;"]);
  expect(marks).toEqual([[11, 13]]);
  // The mark from 1 to 3 covers the end of the first token and the start of the second, so both
  // are cut and four pieces come out.
  expect(
    lineHtml(
      "a<b>",
      [
        ["a<", "x"],
        ["b>", ""],
      ],
      [[1, 3]],
    ),
  ).toBe(
    '<span class="token x">a</span><span class="token x marked">&lt;</span><span class="marked">b</span>&gt;',
  );
  expect(markWords(["one thing"], ["something else entirely"])[0][0]).toBeUndefined();
});

test("a very long line shows its change, however far to the right it is", () => {
  const line = (word: string) => `${"a ".repeat(40_000)}${word}${" b".repeat(40_000)}`;
  const [before, after] = [line("old"), line("new<i>")];
  const [inBefore, inAfter] = markWords([before], [after]);
  // The word begins at 80,000, so its mark is [80000, 80006] and only the text from 79,920 to
  // 80,086 is drawn.
  const html = shownLineHtml(after, undefined, inAfter[0], false);
  expect(html).toContain('<span class="marked">new&lt;i&gt;</span>');
  expect(html.length).toBeLessThan(500);
  expect(shownLineHtml(before, undefined, inBefore[0], false)).toContain(">old<");
  expect(shownLineHtml(after, undefined, undefined, false).length).toBeGreaterThan(after.length);
});

test("of a photo in a page, only the begin is shown, and all that stands beside it", () => {
  const html = shownLineHtml(`<img src="${"aB3+".repeat(100_000)}"><p>A heron`, undefined, undefined, false);
  expect(html).toMatch(/^&lt;img src=&quot;aB3.*…&quot;&gt;&lt;p&gt;A heron$/);
  expect(html.length).toBeLessThan(200);
});
