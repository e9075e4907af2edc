/**
 * Two sides have changed the same text, for example a user and an agent. This merges what they have made of it:
 * 1. It finds the changes of each side, see `textChanges.ts`. "Own" are those of the text that is to be written.
 * 2. It leaves out own changes that the others have made too, or that are at odds with theirs.
 * 3. It makes all other changes of both sides.
 * 4. It counts the lines of the result. If any is lost or doubled, there is none.
 */

import { type Change, changesBetween, hasWord, sentencesOf, startsLine } from "./textChanges";

/** Whether the other side has made this change already, perhaps together with more. */
function isMadeBy(own: Change, other: Change): boolean {
  if (own.from !== other.from || own.to !== other.to) return false;
  const worded = own.lines.filter(hasWord);
  return worded.length > 0
    ? worded.every((line) => other.lines.includes(line))
    : own.lines.join("") === other.lines.join("");
}

const isBlank = (sentence?: string): boolean => sentence?.trim() === "";
const countLines = (sentences: string[]): number => sentences.filter(startsLine).length;

const ENDS_BLOCK = /^[\s)\]}>;,]*$/;

/**
 * Where both sides add something at the same place, what continues a line comes first. Then come whole blocks, which end with
 * a bracket or a blank line, and last what belongs to the line below, such as a comment.
 */
function rankOf({ lines }: Change): number {
  if (countLines(lines) === 0) return 0;
  return ENDS_BLOCK.test(lines[lines.length - 1]) ? 1 : 2;
}

const inOrder = (a: Change, b: Change): number => a.from - b.from || a.to - b.to || rankOf(a) - rankOf(b);

/** Whether a change that continues a line would end up in another one, since `other` adds or deletes lines right before it. */
const isTornOff = (change: Change, other: Change, common: string[]): boolean =>
  change.lines.length > 0 &&
  !startsLine(change.lines[0]) &&
  other.to >= change.from &&
  inOrder(other, change) <= 0 &&
  countLines(common.slice(other.from, change.from)) !== countLines(other.lines);

/** Whether nothing but blank lines, brackets and the like is between two changes. */
function areNeighbours(own: Change, other: Change, common: string[]): boolean {
  const end = Math.max(own.from, other.from);
  for (let place = Math.min(own.to, other.to); place < end; place++) if (hasWord(common[place])) return false;
  return true;
}

/**
 * Whether not both changes can be made: they change the same lines, add the same line nearby, which would then appear twice,
 * or tear a sentence from its line.
 */
function areAtOdds(own: Change, other: Change, common: string[], keepsAdded: boolean): boolean {
  if (isTornOff(own, other, common) || isTornOff(other, own, common)) return true;
  if (own.from < other.to && other.from < own.to) {
    const isAdded = own.from === own.to || other.from === other.to;
    const isDeleted = own.lines.length === 0 || other.lines.length === 0;
    return !(keepsAdded && isAdded && isDeleted);
  }
  const isInBoth = (line: string) => hasWord(line) && other.lines.includes(line);
  return areNeighbours(own, other, common) && own.lines.some(isInBoth);
}

/**
 * Whether both sides have changed a line alike and then written on beside it. They may have changed it just for that, as with
 * the comma that another entry of a list needs. So what one side has written there doesn't go with what the other has.
 */
const goOnFromSame = (own: Change, other: Change, same: Change[]): boolean =>
  own.from === other.from &&
  [own, other].every(({ lines }) => !lines.every(isBlank)) &&
  same.some(({ from, to }) => from < to && (to === own.from || from === own.to));

const LIST_LINE = /^\r?\n(?:\s|[-*+] |\d+[.)] )/;

/** Returns the whole line's first sentence. */
function lineStart(sentences: string[], place: number): string {
  while (place > 0 && !startsLine(sentences[place])) place--;
  return sentences[place] ?? "";
}

/** Whether the change makes one paragraph out of several, or the reverse. */
function mixesParagraphs({ from, to, lines }: Change, common: string[]): boolean {
  const replaced = common.slice(from, to);
  return lines.length > 0 && replaced.length > 0 && [...lines, ...replaced].some(isBlank);
}

/** Whether the second change begins another paragraph, and not just another item of the same list. */
function areParagraphs(first: Change, second: Change, common: string[]): boolean {
  const { from } = second;
  if (!isBlank(common[from - 1]) || [first, second].some((change) => mixesParagraphs(change, common)))
    return false;
  return ![from - 2, from].every((place) => LIST_LINE.test(lineStart(common, place)));
}

/** Joins changes with no more than `most` unchanged lines between them, in prose only those within a paragraph or list. */
function joinNear(changes: Change[], common: string[], most: number, isProse: boolean): Change[] {
  const joined: Change[] = [];
  for (const [index, change] of changes.entries()) {
    const { from, to, lines } = change;
    const last = joined.at(-1);
    const isApart = isProse && index > 0 && areParagraphs(changes[index - 1], change, common);
    if (last && from - last.to <= most && !isApart) {
      last.lines = [...last.lines, ...common.slice(last.to, from), ...lines];
      last.to = to;
    } else joined.push({ from, to, lines });
  }
  return joined;
}

/** Returns the text with these changes. */
function make(changes: Change[], common: string[]): string[] {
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

/**
 * Whether the merged text ends with a line break. If either side has added or removed the one at the end of `written`,
 * this stays so. An empty side has no last line, and doesn't count.
 */
function endsWithBreak(written: string, sides: readonly string[]): boolean {
  const hadBreak = written.endsWith("\n");
  const isOtherNow = sides.some((text) => text && text.endsWith("\n") !== hadBreak);
  return hadBreak !== isOtherNow;
}

export interface MergeOptions {
  patienceMs?: number;
  /** Lines stay that one side has added among those that the other has deleted. */
  keepsAdded?: boolean;
  /**
   * If the others win, own changes with so few unchanged lines between them are made together, or not at all. With -1, each
   * is made by itself.
   */
  nearLines?: number;
  /** Each paragraph is changed on its own, however near the next one is. */
  isProse?: boolean;
  /** Lines that one side has changed right beside each other belong together, so nothing can come between them. */
  isCode?: boolean;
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
  { patienceMs, isCode = false, keepsAdded = !isCode, nearLines = 0, isProse = false }: MergeOptions = {},
): string | null {
  const lineBreak = [written, wanted, current].some((text) => text.includes("\r\n")) ? "\r\n" : "\n";
  // Each text gets a line break at its end. Otherwise a paragraph there would have no blank line behind it, as others do.
  const texts = [written, wanted, current].map((text) =>
    sentencesOf(!text || text.endsWith("\n") ? text : text + lineBreak, lineBreak),
  );
  const [common, ...sides] = texts;
  const [own, others] = sides.map((lines) => {
    const changes = changesBetween(common, lines, patienceMs);
    return isCode ? joinNear(changes, common, 0, false) : changes;
  });
  const wishes = othersWin ? joinNear(own, common, nearLines, isProse) : own;
  const isMade = (change: Change) => others.some((other) => isMadeBy(change, other));
  const [same, missing] = [wishes.filter(isMade), wishes.filter((change) => !isMade(change))];
  const possible = missing.filter(
    (change) =>
      !others.some(
        (other) => areAtOdds(change, other, common, keepsAdded) || goOnFromSame(change, other, same),
      ),
  );
  if (possible.length < missing.length && !othersWin) return null;
  const merged = make([...possible, ...others], common);
  if (missing.length > 0 && isTorn(merged, texts, [...missing, ...others])) return null;
  const text = merged.join("").slice(lineBreak.length);
  const isSurplus = text.endsWith(lineBreak) && !endsWithBreak(written, [wanted, current]);
  return isSurplus ? text.slice(0, -lineBreak.length) : text;
}
