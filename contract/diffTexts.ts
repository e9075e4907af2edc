import { diffLines } from "diff";
import type { DiffPart } from "./diffParts";

/** If more lines differ, the whole text counts as changed. Finding the changed lines would block the window. */
const MOST_CHANGED_LINES = 4000;

export const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? [];

/** Compares two texts line by line. Changes of indentation and line ends count too. */
export function diffTexts(oldText: string, newText: string): DiffPart[] {
  const found = diffLines(oldText, newText, { maxEditLength: MOST_CHANGED_LINES });
  if (found)
    return found.map(({ value, count, added, removed }) => ({
      value,
      count,
      ...(added && { added }),
      ...(removed && { removed }),
    }));
  return [
    { value: oldText, count: linesOf(oldText).length, removed: true },
    { value: newText, count: linesOf(newText).length, added: true },
  ].filter(({ value }) => value);
}
