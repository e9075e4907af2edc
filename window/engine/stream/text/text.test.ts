/*
 * Checks both readers of file tags: the one for a growing text, whose final result must not depend
 * on how the text was cut into parts, and the one for stored text, which also yields code and
 * commands.
 */
import { expect, it } from "vitest";
import { parseResponseText } from "./parseResponseText";
import { StreamedText } from "./streamedText";

const FENCE = "```";
/**
 * The partial matchers leave out isOpen and the description, so the cases check just type, content
 * and path.
 */
const file = (path: string, content: string) =>
  expect.objectContaining({ type: "file", content, data: expect.objectContaining({ filepath: path }) });
const piece = (type: string, content: string) => expect.objectContaining({ type, content });

it.each([
  ["plain text", "Just\n\ntext <b>", [piece("raw", "Just\n\ntext <b>")]],
  [
    "a file in a fence, whose fences go with it",
    `Look:\n${FENCE}xml\n<file name="a.ts" desc="x > y">\nlet a;\n</file>\n${FENCE}\nDone`,
    [piece("raw", "Look:\n"), file("a.ts", "let a;"), piece("raw", "\nDone")],
  ],
  [
    "tags inside a file",
    '<file name="a.md">\n<file name="b">\n</file>\n</file>',
    [file("a.md", '<file name="b">\n</file>')],
  ],
  [
    "a text with commands, which stay where they are,",
    `1. Do\n   ${FENCE}sh\n   ls\n   ${FENCE}\n<file name="a">\n${FENCE}sh\nrm\n${FENCE}\n</file>`,
    [piece("raw", `1. Do\n   ${FENCE}sh\n   ls\n   ${FENCE}\n`), file("a", `${FENCE}sh\nrm\n${FENCE}`)],
  ],
  ["an end without a beginning", "text\n</file>\nmore", [piece("raw", "text\n</file>\nmore")]],
  ["a file without an end", 'a\n<file name="b">\nc\n', [piece("raw", "a\n"), file("b", "\nc\n")]],
])("cuts %s the same way in one piece and letter by letter", (_what, text, expected) => {
  expect(new StreamedText().append(text)).toEqual(expected);
  const growing = new StreamedText();
  expect([...text].map((letter) => growing.append(letter)).at(-1)).toEqual(expected);
});

// In the second case, path is ignored and name gives the file. The fence after the closing tag is
// dropped, and its line break is blank with no text block before it, so "bye" is all that remains.
it.each([
  [
    "text, code and commands",
    `Hi\n\n${FENCE}ts\nlet a;\n${FENCE}\nso\n${FENCE}bash\nls\n${FENCE}`,
    ["raw", "code", "raw", "terminal"],
    ["Hi\n\n", "let a;\n", "so\n", "ls\n"],
  ],
  [
    "a file in a code block, without the fence after it",
    `${FENCE}ts\n<file path="x" name='a.ts'>\nlet a;\n  </FILE >\n${FENCE}\nbye`,
    ["file", "raw"],
    ["let a;\n", "bye"],
  ],
  ["a tag that names no file", "<file>\ntext", ["raw"], ["<file>\ntext"]],
  ["a fence that never ends", `a\n${FENCE}js\nb`, ["raw", "code"], ["a\n", "b"]],
])("reads stored %s", (_what, text, types, contents) => {
  const blocks = parseResponseText(text);
  expect(blocks.map(({ type }) => type)).toEqual(types);
  expect(blocks.map(({ content }) => content)).toEqual(contents);
  expect(blocks.map(({ order }) => order)).toEqual(blocks.map((_block, index) => index));
});
