import { diffArrays } from "diff";

/** A change of a text: `lines` replace its lines from `from` up to `to`. A line can also be a sentence, see `sentencesOf`. */
export interface Change {
  from: number;
  to: number;
  lines: string[];
}

/** Lines without a word, such as "}" or a blank one, stand in many places of a text, so they don't tell what was changed. */
export const hasWord = (line: string): boolean => /[\p{L}\p{N}]/u.test(line);
const wordsOf = (line: string): string[] => line.match(/[\p{L}\p{N}]+/gu) ?? [];

/**
 * The line break or space before a sentence belongs to it. So what is added behind a sentence leaves it unchanged. The number
 * before a heading or item, as in "## 6. Birds", is no sentence.
 */
const SENTENCE_START = /(?<!\r)(?=\r?\n)|(?<=\S[.!?])(?<!\n[\s#]*\d+\.)(?= )|(?<=。)/;

/**
 * Splits a text into lines, and these into sentences, since a paragraph can be one long line. The first line gets a line
 * break before it, as all others have one.
 */
export const sentencesOf = (text: string, lineBreak = "\n"): string[] =>
  (lineBreak + text).split(SENTENCE_START);

/** Whether this is the first sentence of a line. */
export const startsLine = (sentence: string): boolean => /^\r?\n/.test(sentence);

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

/**
 * Where a paragraph is added or deleted, the blank line before it or the one behind it can count as a part of it. This
 * always takes the one behind it. Otherwise two changes to neighbouring paragraphs could seem to overlap.
 */
function moveDown(changes: Change[], before: string[]): void {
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
