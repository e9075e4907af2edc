import { expect, it } from "vitest";
import { splitGrowingMarkdown, splitMarkdown } from "./splitMarkdown";

const paragraph = (length: number) => `${"word ".repeat(length / 5).trim()}\n\n`;

it("cuts a long text between paragraphs, never within lists, tables or code", () => {
  const list = `1. a\n\n   ${paragraph(2000)}2. b\n\n`;
  const code = `\`\`\`js\n${paragraph(2000)}more\n\n\`\`\`\n\n`;
  const pieces = splitMarkdown(`${paragraph(2000)}${list}${code}Last`);
  expect(pieces).toEqual([`${paragraph(2000)}${list}`, code, "Last"]);
});

it("lets each piece know the links that another one defines", () => {
  const [first, second] = splitMarkdown(`[a][1] ${paragraph(2000)}Next\n\n[1]: https://example.com`);
  expect(first).toContain("[1]: https://example.com");
  expect(second).toMatch(/^Next/);
  expect(splitMarkdown(`Note[^1] ${paragraph(2000)}Next\n\n[^1]: A note`)).toHaveLength(1);
});

it("leaves the finished blocks of a growing text as they are when another is added", () => {
  expect(splitGrowingMarkdown("One\n\n- a\n\n- b\n\nTwo\n\nThr").pieces).toEqual([
    "One\n\n- a\n\n- b\n\n",
    "Two\n\n",
  ]);
});

it("tells what is still being written", () => {
  expect(splitGrowingMarkdown("One\n\nTwo\nthr")).toEqual({
    pieces: ["One\n\n"],
    tail: "Two\nthr",
    isCode: false,
  });
  expect(splitGrowingMarkdown("One\n\n```js\na\n\nb")).toEqual({
    pieces: ["One\n\n"],
    tail: "```js\na\n\nb",
    isCode: true,
  });
  expect(splitGrowingMarkdown("```js\na\n```\nTwo")).toMatchObject({ pieces: [], isCode: false });
});

it("leaves out the blank lines of a model that got stuck in them", () => {
  const text = `One\n${" \n".repeat(40_000)}    two`;
  expect(splitMarkdown(text)).toEqual(["One\n\n    two"]);
  expect(splitGrowingMarkdown(text).tail).toBe("    two");
});
