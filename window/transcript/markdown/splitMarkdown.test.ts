/*
 * Checks where a text is cut, both with the default piece length and with a length of 1 on one
 * splitter that keeps its settled pieces between calls.
 */
import { expect, it } from "vitest";
import { MarkdownSplitter } from "./splitMarkdown";

const paragraph = (length: number) => `${"word ".repeat(length / 5).trim()}\n\n`;
const split = (text: string) => new MarkdownSplitter().split(text);

it("cuts a long text between paragraphs, never within tables, code or a list's entries", () => {
  const list = `1. a\n\n   ${paragraph(2000)}   more\n\n`;
  const code = `\`\`\`js\n${paragraph(2000)}more\n\n\`\`\`\n\n`;
  expect(split(`${paragraph(2000)}${list}${code}The last words`)).toEqual([
    `${paragraph(2000)}${list}`,
    code,
    "The last words",
  ]);
});

it("leaves the finished blocks of a growing text as they are", () => {
  const splitter = new MarkdownSplitter(1);
  // The lone "1" may still grow into "1. x", so there is no cut before it.
  expect(splitter.split("One\n\n- a\n\n- b\n\nTwo\n\n1")).toEqual(["One\n\n- a\n\n- b\n\n", "Two\n\n1"]);
  expect(splitter.split("One\n\n- a\n\n- b\n\nTwo\n\n1. x")).toEqual([
    "One\n\n- a\n\n- b\n\n",
    "Two\n\n1. x",
  ]);
  // This doesn't begin with the settled piece, so the splitter starts over.
  expect(splitter.split("Anew\n\nAnother text")).toEqual(["Anew\n\n", "Another text"]);
});

it("leaves out the blank lines of a model that got stuck in them", () => {
  expect(split(`One\n${" \n".repeat(40_000)}    two`)).toEqual(["One\n\n    two"]);
});
