import { expect, it } from "vitest";
import type { Threads } from "../../threads/threads";
import { readPages } from "./readPages";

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
