/*
 * Shortens two versions of a text to what a reader needs to understand the change. Line ranges are
 * taken from a diff, widened, merged and then cut out of each text separately. Where that gives
 * nothing, the start and end of the text are used instead.
 */
import { diffLines } from "diff";

/** A range of lines, counted from 1 and including `end`. */
export interface LineRange {
  start: number;
  end: number;
}

const CONTEXT_LINES = 8;
const LONGEST_EXCERPT = 100;

const omitted = (count: number): string => `\n... (${count} lines omitted) ...\n`;

/** Extracts the changed lines from both texts, with some lines around them. */
export function extractOldNewSnippets(
  oldText: string,
  newText: string,
  limit: number,
): { oldSnippet: string; newSnippet: string } {
  const changed = changedRanges(oldText, newText);
  const isUnchanged = changed.old.length === 0 && changed.new.length === 0;
  // A side without changes of its own, such as the old text when lines were only added, gives an
  // empty excerpt and so falls back to the shortened whole text.
  const excerpt = (text: string, ranges: LineRange[]) =>
    (!isUnchanged &&
      diffExcerpt(
        text.split("\n"),
        mergeLineRanges(ranges, CONTEXT_LINES),
        Math.min(limit, LONGEST_EXCERPT),
      )) ||
    truncateMiddleLines(text, limit);
  return { oldSnippet: excerpt(oldText, changed.old), newSnippet: excerpt(newText, changed.new) };
}

function changedRanges(oldText: string, newText: string): { old: LineRange[]; new: LineRange[] } {
  const ranges = { old: [] as LineRange[], new: [] as LineRange[] };
  const next = { old: 1, new: 1 };
  // If the comparison takes longer than 20 ms, the excerpts are cut from the whole texts.
  const parts = diffLines(oldText, newText, { timeout: 20 }) ?? [];
  for (const { added, removed, count } of parts)
    for (const side of ["old", "new"] as const) {
      if (side === "old" ? added : removed) continue;
      if (added || removed) ranges[side].push({ start: next[side], end: next[side] + count - 1 });
      next[side] += count;
    }
  return ranges;
}

/** Widens the ranges and joins those that then overlap or touch. */
export function mergeLineRanges(ranges: readonly LineRange[], context: number): LineRange[] {
  const widened = ranges
    .map(({ start, end }) => ({ start: Math.max(1, start - context), end: end + context }))
    .sort((a, b) => a.start - b.start);
  const merged: LineRange[] = [];
  for (const range of widened) {
    const last = merged.at(-1);
    // The larger end is kept because a range can lie wholly inside the one before. Only the
    // widened copies change, not the caller's ranges.
    if (last && range.start <= last.end + 1) last.end = Math.max(last.end, range.end);
    else merged.push(range);
  }
  return merged;
}

export function diffExcerpt(lines: readonly string[], ranges: readonly LineRange[], limit: number): string {
  let excerpt = "";
  let left = limit;
  for (const [index, { start, end }] of ranges.entries()) {
    // The limit counts lines of text, not markers. An end past the last line, which widening can
    // cause, is clipped by slice.
    const taken = lines.slice(Math.min(start, lines.length) - 1, Math.min(end, start - 1 + left));
    if (taken.length === 0) break;
    excerpt += taken.join("\n");
    left -= taken.length;
    const next = ranges[index + 1];
    // Stopping before the marker keeps an excerpt that has used up its limit from ending in one.
    if (!next || left <= 0) break;
    if (next.start - end > 1) excerpt += omitted(next.start - end - 1);
  }
  return excerpt;
}

export function truncateMiddleLines(text: string, limit: number): string {
  const lines = text.split("\n");
  if (lines.length <= limit) return text;
  const half = Math.floor(limit / 2);
  return [...lines.slice(0, half), omitted(lines.length - limit), ...lines.slice(-half)].join("\n");
}
