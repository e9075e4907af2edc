/**
 * Two sides have changed the same text, for example a user and an agent. This merges what they have made of it:
 * 1. In prose, it puts the lines that one side has moved in the same order on both, see `followMoves.ts`.
 * 2. It finds the changes of each side, see `textChanges.ts`. "Own" are those of the text that is to be written.
 * 3. It leaves out own changes that the others have made too, or that are at odds with theirs.
 * 4. It makes all other changes of both sides.
 * 5. It counts the lines of the result. If any is lost or doubled, there is none.
 */

import { followMoves } from "./followMoves";
import { hasWord, sentencesOf, startsLine } from "./sentences";
import { type Change, changesBetween, findReworded, moveDown } from "./textChanges";

const isBlank = (sentence?: string): boolean => sentence?.trim() === "";
const countLines = (sentences: string[]): number => sentences.filter(startsLine).length;

/** Whether the other side has made this change already, perhaps together with more. */
function isMadeBy(own: Change, other: Change): boolean {
  if (own.from !== other.from || own.to !== other.to) return false;
  const known = new Set(other.lines);
  return own.lines.some(hasWord)
    ? own.lines.every((line) => known.has(line))
    : own.lines.join("") === other.lines.join("");
}

/**
 * Where both sides add something at the same place, what continues a line comes first. Then come new blocks, which belong to
 * the text above them, then new sections, and last what belongs to the line below, such as a comment.
 */
function rankOf({ lines }: Change): number {
  if (!startsLine(lines[0])) return 0;
  if (!isBlank(lines[0]) && !isBlank(lines.at(-1))) return 3;
  return /^\s*(#|---)/.test(lines.join("")) ? 2 : 1;
}

/**
 * Whether the change goes on right behind lines of which the other side has made more or fewer, and it's unclear behind which
 * of these it belongs. In code, that of a new line is only unclear if one of them is like the line below it.
 */
const isTornOff = ({ from, to, lines }: Change, other: Change, common: string[], isProse: boolean): boolean =>
  lines.length > 0 &&
  other.from < from &&
  other.to >= from &&
  countLines(common.slice(other.from, from)) !== countLines(other.lines) &&
  (!startsLine(lines[0]) ||
    (from === to &&
      other.lines.length > 0 &&
      (isProse || (!isBlank(lines[0]) && other.lines.includes(common[from])))));

/** Whether nothing but blank lines, brackets and the like is between two changes. */
function areNeighbours(own: Change, other: Change, common: string[]): boolean {
  const end = Math.max(own.from, other.from);
  for (let place = Math.min(own.to, other.to); place < end; place++) if (hasWord(common[place])) return false;
  return true;
}

/**
 * Whether not both changes can be made: they change the same lines, add the same line nearby, which would then appear twice,
 * or tear something from its line.
 */
function areAtOdds(own: Change, other: Change, common: string[], keepsAdded: boolean): boolean {
  if (isTornOff(own, other, common, keepsAdded) || isTornOff(other, own, common, keepsAdded)) return true;
  if (own.from < other.to && other.from < own.to) {
    const isAdded = own.from === own.to || other.from === other.to;
    const isDeleted = own.lines.length === 0 || other.lines.length === 0;
    return !(keepsAdded && isAdded && isDeleted);
  }
  const isInBoth = (line: string) => hasWord(line) && other.lines.includes(line);
  return areNeighbours(own, other, common) && own.lines.some(isInBoth);
}

/** Whether the change makes one block out of several, or the reverse. */
const mixesBlocks = ({ from, to, lines }: Change, common: string[]): boolean =>
  from < to && lines.length > 0 && [...common.slice(from, to), ...lines].some(isBlank);

const LIST_ITEM = /^\r?\n\s*([-*+]|\d+[.)]) /;
const isItem = ({ from, lines }: Change, common: string[]): boolean =>
  LIST_ITEM.test(lines[0] ?? common[from]);

/**
 * Counts the unchanged lines between two changes. A blank line between two blocks counts twice, but not between the items of a
 * list, which may have changed places.
 */
function distance(first: Change, second: Change, common: string[]): number {
  const both = [first, second];
  const areBlocks =
    isBlank(common[second.from - 1]) &&
    !both.some((change) => mixesBlocks(change, common)) &&
    !both.every((change) => isItem(change, common));
  return second.from - first.to + Number(areBlocks);
}

/** Joins changes that are no further apart than this. */
function joinNear(changes: Change[], common: string[], nearLines: number): Change[] {
  const joined: Change[] = [];
  for (const change of changes) {
    const last = joined.at(-1);
    if (last && distance(last, change, common) <= nearLines) {
      last.lines = [...last.lines, ...common.slice(last.to, change.from), ...change.lines];
      last.to = change.to;
    } else joined.push({ ...change });
  }
  return joined;
}

/**
 * The other side has changed or added lines within an own change. Returns what the own change makes of those above and below
 * them, or the whole change if it's unclear which these are.
 */
function partsAround(change: Change, other: Change, common: string[], wanted: string[]): Change[] {
  const { from, to, lines } = change;
  let start = other.from;
  // What was added belongs below the words above it.
  if (start === other.to)
    do start--;
    while (start > from && !hasWord(common[start]));
  if (start < from || other.to > to) return [change];
  const find = (line: string) => lines.indexOf(wanted[findReworded(line, wanted)]);
  const first = find(common[start]);
  const isThere = (line: string, index: number) =>
    line === lines[first + index] || find(line) === first + index;
  if (first < 0 || !common.slice(start, other.to).every(isThere)) return [change];
  return [
    { from, to: start, lines: lines.slice(0, first) },
    { from: start, to: other.from, lines: lines.slice(first, first + other.from - start) },
    { from: other.to, to, lines: lines.slice(first + other.to - start) },
  ];
}

/** Returns the text with these changes. */
export function makeChanges(changes: Change[], common: string[]): string[] {
  const inOrder = (a: Change, b: Change) => a.from - b.from || a.to - b.to || rankOf(a) - rankOf(b);
  let place = 0;
  const changed = changes.toSorted(inOrder).flatMap(({ from, to, lines }) => {
    const unchanged = common.slice(place, from);
    place = Math.max(place, to);
    return [...unchanged, ...lines];
  });
  return changed.concat(common.slice(place));
}

/**
 * Whether lines are lost or doubled in the merged text. This happens if one side has put lines in another order, and the other
 * has changed some of them.
 */
function isTorn(merged: string[], [common, wanted, current]: string[][], changes: Change[]): boolean {
  const touched = changes.flatMap(({ from, to, lines }) => [...lines, ...common.slice(from, to)]);
  const counts = new Map(touched.filter(hasWord).map((line) => [line, [0, 0, 0, 0]]));
  for (const [index, lines] of [merged, common, wanted, current].entries())
    for (const line of lines) {
      const count = counts.get(line);
      if (count) count[index]++;
    }
  return [...counts.values()].some(([found, before, own, others]) => {
    // Own changes can be left out. So a line may stand there as often as the others have it, or as with all changes.
    const withAll = own + others - before;
    return found < Math.min(others, withAll) || found > Math.max(others, withAll);
  });
}

export interface MergeOptions {
  patienceMs?: number;
  /** What one side has added among lines that the other has deleted stays. */
  keepsAdded?: boolean;
  /** If the others win, own changes with so few unchanged lines between them are made together, or not at all. */
  nearLines?: number;
  /**
   * What one side has written goes along if the other has moved the lines around it, see `followMoves`. If the others win, own
   * changes are left out only in the sentences or rows that both have changed.
   */
  isProse?: boolean;
}

/**
 * Returns the text `wanted`, which replaces `written`, with the changes that others have made since. Where both change
 * the same lines, or others have added some of the lines already, their text stays if `othersWin` is true; otherwise
 * the result is null. It's also null if lines would be lost or doubled.
 */
export function withOthersChanges(
  wanted: string,
  written: string,
  current: string,
  othersWin = false,
  { patienceMs, keepsAdded = false, nearLines = 0, isProse = false }: MergeOptions = {},
): string | null {
  const lineBreak = [written, wanted, current].some((text) => text.includes("\r\n")) ? "\r\n" : "\n";
  // Each text gets a line break at its end. Otherwise a paragraph there would have no blank line behind it, as others do.
  let [common, mine, theirs] = [written, wanted, current].map((text) =>
    sentencesOf(!text || text.endsWith("\n") ? text : text + lineBreak, lineBreak),
  );
  if (isProse) {
    const first = followMoves(mine, common, theirs, patienceMs);
    const second = followMoves(theirs, first.common, first.text, patienceMs);
    if (!othersWin && (first.isTorn || second.isTorn)) return null;
    [mine, theirs, common] = [first.text, second.text, second.common];
  }
  const [own, others] = [mine, theirs].map((lines) => changesBetween(common, lines, patienceMs));
  const wishes = othersWin ? joinNear(own, common, nearLines) : own;
  const missing = wishes.filter((change) => !others.some((other) => isMadeBy(change, other)));
  const isPossible = (change: Change) =>
    !others.some((other) => areAtOdds(change, other, common, keepsAdded));
  const possible = missing.flatMap((change) => {
    if (isPossible(change)) return [change];
    if (!othersWin || !isProse) return [];
    const newLine = change.lines.findIndex(startsLine);
    if (change.from === change.to && newLine > 0) {
      // This goes on behind a sentence of the others. What comes below it stays without it.
      const below = { ...change, lines: change.lines.slice(newLine) };
      moveDown([below], common);
      return isPossible(below) ? [below] : [];
    }
    const parts = others.reduce(
      (found, other) => found.flatMap((part) => partsAround(part, other, common, mine)),
      [change],
    );
    return parts.every(isPossible) ? parts : [];
  });
  if (possible.length < missing.length && !othersWin) return null;
  const merged = makeChanges([...possible, ...others], common);
  if (missing.length > 0 && isTorn(merged, [common, mine, theirs], [...missing, ...others])) return null;
  const text = merged.join("").slice(lineBreak.length);
  // The text ends as on the side that has changed its end, if the last line is from there.
  const lastLine = (side: string) => side.trimEnd().split("\n").at(-1);
  const isOther = (side: string) =>
    side !== "" && side.endsWith("\n") !== written.endsWith("\n") && lastLine(side) === lastLine(text);
  const last = [wanted, current].find(isOther) ?? written;
  return last.endsWith("\n") || !text.endsWith(lineBreak) ? text : text.slice(0, -lineBreak.length);
}
