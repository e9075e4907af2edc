import { type DiffPart, diffSteps } from "../../../contract/diffParts";
import { splitLines } from "../codeView/splitLines";

/** A part of a file with its changes. A whole file is one hunk that begins at line 1. */
export interface DiffHunk {
  oldStart: number;
  newStart: number;
  parts: readonly DiffPart[];
}

export interface DiffLine {
  text: string;
  /** counted from 1; undefined on the side that doesn't have the line */
  oldNumber?: number;
  newNumber?: number;
}

export type DiffBlock =
  | { kind: "context"; lines: DiffLine[] }
  /** `index` is null for lines that are only drawn as added */
  | { kind: "change"; index: number | null; removed: DiffLine[]; added: DiffLine[] }
  /** folded unchanged lines; `lines` is empty if they aren't known */
  | { kind: "gap"; lines: DiffLine[]; count: number };

const CONTEXT_LINES = 3;

/**
 * Splits a diff into changes, the lines around them, and folded gaps. With `isNewFile`, the other lines are new too: they
 * are drawn as added and never folded.
 */
export function buildDiffBlocks(hunks: readonly DiffHunk[], isNewFile = false): DiffBlock[] {
  let index = 0;
  let nextOld = 1;
  return hunks.flatMap(({ oldStart, newStart, parts }, place): DiffBlock[] => {
    const missing = oldStart - nextOld;
    let [oldNumber, newNumber] = [oldStart, newStart];
    const steps = diffSteps(parts);
    const blocks = steps.flatMap((step, at): DiffBlock[] => {
      if (step.kind === "change") {
        const removed = linesOf(step.removed).map((text) => ({ text, oldNumber: oldNumber++ }));
        const added = linesOf(step.added).map((text) => ({ text, newNumber: newNumber++ }));
        return [{ kind: "change", index: index++, removed, added }];
      }
      const lines = linesOf(step.part).map((text) => ({
        text,
        oldNumber: oldNumber++,
        newNumber: newNumber++,
      }));
      if (isNewFile) return [{ kind: "change", index: null, removed: [], added: lines }];
      return foldContext(lines, at > 0, at < steps.length - 1);
    });
    nextOld = oldNumber;
    return missing > 0 && (place > 0 || oldStart > 1)
      ? [{ kind: "gap", lines: [], count: missing }, ...blocks]
      : blocks;
  });
}

const linesOf = (part?: DiffPart): string[] =>
  part?.value ? splitLines(part.value).map((line) => (line.endsWith("\r") ? line.slice(0, -1) : line)) : [];

function foldContext(lines: DiffLine[], followsChange: boolean, precedesChange: boolean): DiffBlock[] {
  const before = followsChange ? CONTEXT_LINES : 0;
  const after = precedesChange ? CONTEXT_LINES : 0;
  const folded = lines.slice(before, lines.length - after);
  if (lines.length - before - after <= 1) return [{ kind: "context", lines }];
  const blocks: DiffBlock[] = [
    { kind: "context", lines: lines.slice(0, before) },
    { kind: "gap", lines: folded, count: folded.length },
    { kind: "context", lines: lines.slice(lines.length - after) },
  ];
  return blocks.filter((block) => block.kind === "gap" || (block.kind === "context" && block.lines.length));
}
