// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { inFormOf } from "./fileTexts";

// In the first case the file mixes line ends, so the unchanged `a` and `c` get back their "\r\n",
// while `new` and `D` keep "\n".
it.each([
  ["a\r\nb\nc\r\nd\n", "a\nb\nnew\nc\nD\n", "a\r\nb\nnew\nc\r\nD\n"],
  ["\uFEFFa\nb\r\nc", "\uFEFFa\r\nc", "\uFEFFa\nc"],
  ["a\r\nb\r\n", "a\nb\nnew\n", "a\r\nb\r\nnew\r\n"],
  ["a\nb\n", "\uFEFFa\r\nB\r\n", "a\nB\n"],
  ["\uFEFFa", "A", "\uFEFFA"],
  ["a\rb\r", "a\r\nnew\r\nb\r\n", "a\rnew\rb\r"],
])("keeps the byte order mark and the line ends that %j has", (disk, text, saved) => {
  expect(inFormOf(disk, text)).toBe(saved);
});
