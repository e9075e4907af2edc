// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { withLineEndsOf } from "./fileTexts";

it.each([
  ["a\r\nb\nc\r\nd\n", "a\nb\nnew\nc\nD\n", "a\r\nb\nnew\nc\r\nD\n"],
  ["\uFEFFa\nb\r\nc", "\uFEFFa\r\nc", "\uFEFFa\nc"],
  ["a\r\nb\r\n", "a\nb\n", "a\nb\n"],
  ["a\rb\r", "a\r\nnew\r\nb\r\n", "a\rnew\rb\r"],
])("keeps the line ends of %j on the lines that weren't touched", (disk, text, saved) => {
  expect(withLineEndsOf(disk, text)).toBe(saved);
});
