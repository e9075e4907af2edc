/*
 * Tries changedPart on small texts in which each line is a single letter, so the expected cuts can
 * be read as words.
 */
import { expect, it } from "vitest";
import { changedPart } from "./changedPart";

const lines = (...texts: string[]) => texts.map((text) => `${text}\n`).join("");
const ten = lines(..."abcdefghij");

// In "a repeated line" both old lines match from the start, which leaves none to match from the
// end. That keeps a line from being counted twice.
it.each([
  ["a line within", ten, ten.replace("f", "F"), { line: 3, before: "cdefghi", after: "cdeFghi" }],
  ["a line at the end", ten, `${ten}k`, { line: 8, before: "hij", after: "hijk" }],
  ["a repeated line", lines("a", "a"), lines("a", "a", "a"), { line: 1, before: "aa", after: "aaa" }],
  ["a new file", "", lines("a", "b"), { line: 1, before: "", after: "ab" }],
  ["an emptied file", lines("a", "b"), "", { line: 1, before: "ab", after: "" }],
])("cuts out %s with what is around it", (_, before, after, expected) => {
  const part = changedPart(before, after);
  const plain = (text: string) => text.replaceAll("\n", "");
  expect({ ...part, before: plain(part.before), after: plain(part.after) }).toEqual(expected);
});
