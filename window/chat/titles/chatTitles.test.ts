/*
 * Checks how titles are cleaned, when a chat still counts as untitled, and how a message gets into
 * the title prompt.
 */
import { expect, it } from "vitest";
import { buildChatTitlePrompt, cleanGeneratedTitle, isDefaultChatTitle } from "./chatTitles";

it.each([
  ['"Fix the login"', {}, "Fix the login"],
  ['```json\n{"name": "Tools"}\n```', { jsonKey: "name" }, "Tools"],
  ["First line\nand more", {}, "First line"],
  ["x".repeat(150), {}, `${"x".repeat(97)}...`],
  ["  ", { fallback: "None" }, "None"],
])("cleans a generated title: %j", (text, options, title) => {
  expect(cleanGeneratedTitle(text, options)).toBe(title);
});

it.each([
  ["", true],
  [" Chat ", true],
  [undefined, true],
  ["Chat 2", false],
])("tells whether %j still waits for a title", (title, isDefault) => {
  expect(isDefaultChatTitle(title)).toBe(isDefault);
});

// As the replacement in `String.replace`, "$&" would turn into the matched text, so this message
// shows whether it is inserted unchanged.
it("puts the message into the title prompt as it is", () => {
  const lines = buildChatTitlePrompt("$& costs").split("\r\n");
  // Each of the nine lines ends with a line break, so splitting gives an empty tenth one.
  expect(lines).toHaveLength(10);
  expect(lines[5]).toBe("$& costs");
});
