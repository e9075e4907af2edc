import { diffArrays } from "diff";
import { startsLine } from "./sentences";

/** A change of a text: `lines` replace its lines from `from` up to `to`. A line can also be a sentence, see `sentences.ts`. */
export interface Change {
  from: number;
  to: number;
  lines: string[];
}

export const wordsOf = (line: string): string[] => line.match(/[\p{L}\p{N}]+/gu) ?? [];

const PATIENCE_MS = 2000;
/** How many lines a search for changes prepares in a millisecond. It looks at the clock only after that. */
const PREPARED_PER_MS = 500;

/** Returns how many lines are the same at the beginning of both texts, and how many at their end. */
export function countSame(before: string[], after: string[]) {
  const shorter = Math.min(before.length, after.length);
  let head = 0;
  while (head < shorter && before[head] === after[head]) head++;
  let tail = 0;
  while (tail < shorter - head && before.at(-1 - tail) === after.at(-1 - tail)) tail++;
  return { head, tail };
}

/**
 * Returns the changes that lead from one text to the other, in their order. If finding them would take longer than
 * `patienceMs`, everything from the first to the last differing line counts as one change.
 */
export function changesBetween(before: string[], after: string[], patienceMs = PATIENCE_MS): Change[] {
  const { head, tail } = countSame(before, after);
  const [old, now] = [before, after].map((lines) => lines.slice(head, lines.length - tail));
  const isLong = old.length + now.length > PREPARED_PER_MS * patienceMs;
  const parts = isLong ? undefined : diffArrays(old, now, { timeout: patienceMs });
  if (!parts) return [{ from: head, to: before.length - tail, lines: now }];
  const changes: Change[] = [];
  let place = head;
  for (const { added, removed, value } of parts) {
    const to = added ? place : place + value.length;
    if (added || removed) {
      if (changes.at(-1)?.to !== place) changes.push({ from: place, to: place, lines: [] });
      const change = changes[changes.length - 1];
      change.to = to;
      if (added) change.lines = change.lines.concat(value);
    }
    place = to;
  }
  moveDown(changes, before);
  return changes;
}

/** Whether most words of the line are still there. */
export function isReworded(before: string, after: string): boolean {
  const [words, present] = [wordsOf(before), wordsOf(after)];
  const known = new Set(words);
  const kept = present.filter((word) => known.has(word)).length;
  return 2 * kept > Math.max(words.length, present.length) && startsLine(before) === startsLine(after);
}

/** Returns the place of the line that has become of this one, or -1 if none has, or if several are as much like it. */
export function findReworded(before: string, lines: string[]): number {
  const known = new Set(wordsOf(before));
  const kept = lines.map((line) => wordsOf(line).filter((word) => known.has(word)).length);
  const most = kept.reduce((a, b) => Math.max(a, b), 0);
  const place = kept.indexOf(most);
  return place === kept.lastIndexOf(most) && isReworded(before, lines[place] ?? "") ? place : -1;
}

/**
 * Where a paragraph is added or deleted, the blank line before it or the one behind it can count as a part of it. This
 * always takes the one behind it. Otherwise two changes to neighbouring paragraphs could seem to overlap.
 */
export function moveDown(changes: Change[], before: string[]): void {
  let end = before.length;
  for (const change of changes.toReversed()) {
    const { lines } = change;
    const isAdded = change.from === change.to;
    const first = () => (isAdded ? lines[0] : before[change.from]);
    while ((isAdded || lines.length === 0) && change.to < end && before[change.to] === first()) {
      if (isAdded) lines.push(lines.shift() as string);
      change.from++;
      change.to++;
    }
    end = change.from;
  }
}
