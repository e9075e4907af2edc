/*
 * Checks how code references handle untidy input: lines in the wrong order, range texts,
 * selections that end at a line's start, and foreign drag data.
 */
import { expect, it } from "vitest";
import {
  CODE_REFERENCE_MIME,
  codeReferenceLabel,
  codeReferenceToken,
  makeCodeReference,
  parseCodeReferenceRange,
  readCodeReferenceFromDrag,
  selectionToLineRange,
} from "./codeReferences";

it("orders the lines and mends those that are none", () => {
  // 12.9 is rounded down to 12, which is less than 20 and so becomes the start.
  expect(makeCodeReference("/src/main.c", 20, 12.9)).toEqual({
    absPath: "/src/main.c",
    displayName: "main.c",
    startLine: 12,
    endLine: 20,
  });
  expect(makeCodeReference("/a", -3, Number.NaN)).toMatchObject({ startLine: 1, endLine: 1 });
});

it("writes and reads back its range", () => {
  const range = makeCodeReference("/src/main.c", 12, 20);
  // Without a hyphen, the end takes the value of the start.
  const line = parseCodeReferenceRange("12", "/src/main.c");
  expect(codeReferenceToken(range)).toBe("@{coderef:12-20:/src/main.c}");
  expect(codeReferenceLabel(line)).toBe("main.c:12");
  expect(parseCodeReferenceRange("12-20", "/src/main.c")).toEqual(range);
});

it("leaves out the line on whose start a selection ends", () => {
  expect(selectionToLineRange({ startLineNumber: 3, endLineNumber: 6, endColumn: 1 }).endLine).toBe(5);
  // Within a single line nothing is subtracted, or the end would be 2, before the start.
  expect(selectionToLineRange({ startLineNumber: 3, endLineNumber: 3, endColumn: 1 }).endLine).toBe(3);
});

it("reads only valid references from a drag", () => {
  const read = (text: string) =>
    readCodeReferenceFromDrag({ getData: (type) => (type === CODE_REFERENCE_MIME ? text : "") });
  const payload = { type: "vantre-code-reference", absPath: "/a/b.c", startLine: 4, endLine: 2 };
  expect(read(JSON.stringify(payload))).toMatchObject({ startLine: 2, endLine: 4, displayName: "b.c" });
  // Each case spoils one field of a valid payload. The string "4" is rejected, not converted.
  for (const broken of [{ type: "other" }, { absPath: "" }, { startLine: "4" }, { endLine: null }])
    expect(read(JSON.stringify({ ...payload, ...broken }))).toBeNull();
  // Empty data is parsed as null, while "{" makes the parser throw.
  expect([read(""), read("{"), readCodeReferenceFromDrag(null)]).toEqual([null, null, null]);
});
