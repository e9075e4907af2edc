import { diffLines } from "diff";

export interface ChangedLines {
  added: number;
  removed: number;
}

/**
 * Comparing two very different texts can take minutes. After this time, the comparison is given up, and all lines count
 * as changed.
 */
const PATIENCE_MS = 2000;

export function countChangedLines(before: string, after: string): ChangedLines {
  const parts = diffLines(before, after, { timeout: PATIENCE_MS });
  if (!parts) return { added: lineCount(after), removed: lineCount(before) };
  const count = { added: 0, removed: 0 };
  for (const part of parts) {
    if (part.added) count.added += part.count;
    if (part.removed) count.removed += part.count;
  }
  return count;
}

const lineCount = (text: string) => text.split("\n").length - (text.endsWith("\n") || !text ? 1 : 0);
