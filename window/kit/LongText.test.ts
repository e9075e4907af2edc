/*
 * Checks that splitting a long text loses nothing and keeps surrogate pairs whole.
 */
import { expect, it } from "vitest";
import { piecesOf } from "./LongText";

it.each([
  ["lines", `${"a line of text\n".repeat(1000)}the last`],
  ["one line", "🙂a".repeat(3000)],
  ["nothing but line ends", "\n".repeat(5000)],
  ["nothing", ""],
])("a long text is whole in its pieces: %s", (_, text) => {
  const pieces = piecesOf(text);
  expect(pieces.join("")).toBe(text);
  // In the emoji text, the second piece would end between two halves at 4000, so it takes one unit
  // more.
  expect(pieces.every((piece) => !/^[\uDC00-\uDFFF]/.test(piece) && piece.length <= 2001)).toBe(true);
  if (text.startsWith("a line"))
    expect(pieces.slice(0, -1).every((piece) => piece.endsWith("\n"))).toBe(true);
});
