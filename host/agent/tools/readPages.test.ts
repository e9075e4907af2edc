/*
 * Checks how readPages selects pages from a document's text, and how drawPages limits their
 * number. The threads return fixed results, so no PDF is opened.
 */
import { expect, it } from "vitest";
import type { Threads } from "../../threads/threads";
import { drawPages, readPages } from "./readPages";

/**
 * Page 2 is counted but has no marker in the text, so asking for it gives "(no text)".
 */
const document = {
  text: "[Page 1]\nOne\n\n[Page 3]\nThree\nlines",
  pageCount: 3,
  warnings: ["A page holds no text."],
};
const threads = { run: async () => document } as unknown as Threads;

it.each([
  [undefined, document.text],
  ["3", "[Page 3]\nThree\nlines"],
  ["1-2, 3", "[Page 1]\nOne\n\n[Page 2]\n(no text)\n\n[Page 3]\nThree\nlines"],
])("reads the pages %j", async (pages, text) => {
  expect(await readPages("a.pdf", pages, threads)).toEqual({ text, rest: "A page holds no text." });
});

it.each(["4", "0", "two", "2-9"])("says that there are no pages %j", async (pages) => {
  await expect(readPages("a.pdf", pages, threads)).rejects.toThrow(/it has 3/);
});

it("draws no more pages than a model can take at once, and says so", async () => {
  // Answers both calls of drawPages: the first passes "pdf" and gets the page count, the second
  // passes page numbers and gets them back as the pictures, which shows what was drawn.
  const run = async (_task: unknown, _path: string, wanted: unknown) =>
    Array.isArray(wanted) ? wanted : { pageCount: 40 };
  const { pictures, title } = await drawPages("a.pdf", "21-40", { run } as unknown as Threads);
  expect(pictures).toEqual([21, 22, 23, 24, 25, 26, 27, 28, 29, 30]);
  expect(title).toMatch(/30 of 40 \(one call shows at most 10\)$/);
});
