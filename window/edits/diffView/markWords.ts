import { diffWordsWithSpace } from "diff";

/** Start and end of a range, in characters. */
export type Range = readonly [number, number];

/**
 * Longer lines get one mark from their first to their last difference. Changes with more pairs of lines get no marks.
 */
const LONGEST_LINE = 500;
const MOST_PAIRS = 300;

/** The words that differ between two versions of a line: first those in `before`, then those in `after`. */
function compareWords(before: string, after: string): [Range[], Range[]] {
  const marks: [Range[], Range[]] = [[], []];
  const place = [0, 0];
  for (const { value, added, removed } of diffWordsWithSpace(before, after)) {
    if (removed) marks[0].push([place[0], place[0] + value.length]);
    if (added) marks[1].push([place[1], place[1] + value.length]);
    if (!added) place[0] += value.length;
    if (!removed) place[1] += value.length;
  }
  return marks;
}

/**
 * The greatest length that fits. A binary search compares whole pieces, which is much faster than single characters.
 */
function longestThat(longest: number, fits: (length: number) => boolean): number {
  let [known, most] = [0, longest];
  while (known < most) {
    const length = Math.ceil((known + most) / 2);
    if (fits(length)) known = length;
    else most = length - 1;
  }
  return known;
}

function compareEnds(before: string, after: string): [Range[], Range[]] {
  const shorter = Math.min(before.length, after.length);
  const start = longestThat(shorter, (length) => before.slice(0, length) === after.slice(0, length));
  const end = longestThat(
    shorter - start,
    (length) => before.slice(before.length - length) === after.slice(after.length - length),
  );
  return [[[start, before.length - end]], [[start, after.length - end]]];
}

/** Compares the lines of a change in pairs. A line that was mostly rewritten gets no marks. */
export function markWords(removed: readonly string[], added: readonly string[]): [Range[][], Range[][]] {
  const marks: [Range[][], Range[][]] = [[], []];
  const pairs = Math.min(removed.length, added.length);
  if (pairs > MOST_PAIRS) return marks;
  for (let line = 0; line < pairs; line++) {
    const [before, after] = [removed[line], added[line]];
    const isLong = before.length > LONGEST_LINE || after.length > LONGEST_LINE;
    const [inBefore, inAfter] = (isLong ? compareEnds : compareWords)(before, after);
    const changed = inBefore.reduce((sum, [from, to]) => sum + to - from, 0);
    if (changed > before.length * 0.7) continue;
    marks[0][line] = inBefore;
    marks[1][line] = inAfter;
  }
  return marks;
}
