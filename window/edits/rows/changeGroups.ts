import { diffSteps } from "../diffParts/diffParts";
import { diffTexts, linesOf } from "../diffParts/diffTexts";

/** Lines of the new text, counted from 1, and the changes that they hold. */
export interface DiffChangeGroup {
  startLine: number;
  endLine: number;
  indices: number[];
}

export interface LineRange {
  startLine: number;
  endLine: number;
}

/** The changes between two texts, where they stand in the new one. */
function listChanges(oldText: string, newText: string): DiffChangeGroup[] {
  let line = 1;
  return diffSteps(diffTexts(oldText, newText)).flatMap((step) => {
    const count = linesOf((step.kind === "unchanged" ? step.part : step.added)?.value ?? "").length;
    const startLine = line;
    line += count;
    if (step.kind === "unchanged") return [];
    return [{ startLine, endLine: startLine + Math.max(0, count - 1), indices: [step.index] }];
  });
}

/** Ranges that touch become one. */
function mergeRanges(ranges: readonly LineRange[]): LineRange[] {
  const merged: LineRange[] = [];
  for (const { startLine, endLine } of ranges.toSorted((a, b) => a.startLine - b.startLine)) {
    const last = merged.at(-1);
    if (last && startLine <= last.endLine + 1) last.endLine = Math.max(last.endLine, endLine);
    else merged.push({ startLine, endLine });
  }
  return merged;
}

/** Changes that the editor shows as one count as one. */
export function groupChanges(
  oldText: string,
  newText: string,
  shownRanges: readonly LineRange[],
): DiffChangeGroup[] {
  if (!oldText || !newText) return [];
  const changes = listChanges(oldText, newText);
  const grouped = mergeRanges(shownRanges).flatMap((range): DiffChangeGroup[] => {
    const isInside = (line: number) => line >= range.startLine && line <= range.endLine;
    const begin = changes.filter(({ startLine }) => isInside(startLine));
    const overlap = changes.filter(
      ({ startLine, endLine }) => startLine <= range.endLine && endLine >= range.startLine,
    );
    const held = begin.length ? begin : overlap;
    return held.length ? [{ ...range, indices: held.flatMap(({ indices }) => indices) }] : [];
  });
  const known = new Set(grouped.flatMap(({ indices }) => indices));
  return [...grouped, ...changes.filter(({ indices }) => !known.has(indices[0]))];
}
