import { diffLines } from "diff";
import type { DiffPart } from "./diffParts";

/** Texts that have less in common are compared as wholes: their line diff would hold up the window. */
const MOST_CHANGED_LINES = 4000;

export const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? [];

/**
 * Compares two texts line by line. Outer white space counts only where nothing else differs: an edit that
 * only indents lines must be something that can be accepted and taken back.
 */
export function diffTexts(oldText: string, newText: string): DiffPart[] {
  const parts = compareLines(oldText, newText);
  const isSame = oldText === newText || parts.some(({ added, removed }) => added || removed);
  return isSame ? parts : compareLines(oldText, newText, { ignoreWhitespace: false });
}

export function compareLines(
  oldText: string,
  newText: string,
  { ignoreWhitespace = true }: { ignoreWhitespace?: boolean } = {},
): DiffPart[] {
  const found = diffLines(oldText, newText, { ignoreWhitespace, maxEditLength: MOST_CHANGED_LINES });
  const oldLines = linesOf(oldText);
  if (!found)
    return [
      { value: oldText, count: oldLines.length, removed: true },
      { value: newText, count: linesOf(newText).length, added: true },
    ].filter(({ value }) => value);
  let place = 0;
  return found.map(({ value, count, added, removed }) => {
    if (added) return { value, count, added };
    const oldValue = oldLines.slice(place, place + count).join("");
    place += count;
    if (removed) return { value, count, removed };
    return oldValue === value ? { value, count } : { value, count, oldValue };
  });
}

/** Whether more than outer white space differs. */
export function haveDifferentLines(a: string, b: string): boolean {
  const [ours, theirs] = [a, b].map(linesOf);
  return ours.length !== theirs.length || ours.some((line, place) => line.trim() !== theirs[place].trim());
}
