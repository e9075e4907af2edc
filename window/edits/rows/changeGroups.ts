import { diffSteps } from "../../../contract/diffParts";
import { diffTexts, linesOf } from "../../../contract/diffTexts";

/** A range of lines in the new text, counted from 1, and the changes in it. */
export interface DiffChangeGroup {
  startLine: number;
  endLine: number;
  indices: number[];
}

export interface LineRange {
  startLine: number;
  endLine: number;
}

/** The changes between two texts, with their lines in the new text. */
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

function mergeRanges(ranges: readonly LineRange[]): LineRange[] {
  const merged: LineRange[] = [];
  for (const { startLine, endLine } of ranges.toSorted((a, b) => a.startLine - b.startLine)) {
    const last = merged.at(-1);
    if (last && startLine <= last.endLine + 1) last.endLine = Math.max(last.endLine, endLine);
    else merged.push({ startLine, endLine });
  }
  return merged;
}

/** Groups the changes as the code editor shows them, which may join several into one. */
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
