import { diffArrays } from "diff";

/**
 * A paragraph can be one long line, so texts are merged by sentences. Each piece of a text is a line or a sentence, with the
 * line break or space before it. That way, a sentence or line that is added behind another leaves this one unchanged.
 */
const PIECE_START = /(?<!\r)(?=\r?\n)|(?<=\S[.!?])(?= )|(?<=。)/;

/** Splits a text into lines and sentences. The first line gets a line break before it, as all others have one. */
export const sentencesOf = (text: string, lineBreak = "\n"): string[] =>
  (lineBreak + text).split(PIECE_START);

/** A change to the text that both sides started from. `lines` replace its lines from `from` up to `to`. */
interface Change {
  from: number;
  to: number;
  lines: string[];
}

const PATIENCE_MS = 2000;
/** How many lines a search for changes prepares in a millisecond. It looks at the clock only after that. */
const PREPARED_PER_MS = 500;

/**
 * Returns the changes that lead from one text to the other. If finding them would take longer than `patienceMs`,
 * everything from the first to the last differing line counts as one change.
 */
export function changesBetween(common: string[], other: string[], patienceMs = PATIENCE_MS): Change[] {
  const shorter = Math.min(common.length, other.length);
  let head = 0;
  while (head < shorter && common[head] === other[head]) head++;
  let tail = 0;
  while (tail < shorter - head && common.at(-1 - tail) === other.at(-1 - tail)) tail++;
  const [before, after] = [common, other].map((lines) => lines.slice(head, lines.length - tail));
  const isLong = before.length + after.length > PREPARED_PER_MS * patienceMs;
  const parts = isLong ? undefined : diffArrays(before, after, { timeout: patienceMs });
  if (!parts) return [{ from: head, to: common.length - tail, lines: after }];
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
  for (const [index, change] of changes.entries()) moveUp(change, common, changes[index - 1]?.to ?? 0);
  return changes;
}

/**
 * Where a paragraph is added or deleted, the blank line before it or the one behind it can count as a part of it. This
 * always takes the one before it. Otherwise two paragraphs side by side would seem to overlap.
 */
function moveUp(change: Change, common: string[], least: number): void {
  const { lines } = change;
  if (lines.length > 0 && change.from < change.to) return;
  const last = () => lines.at(-1) ?? common[change.to - 1];
  while (change.from > least && common[change.from - 1] === last()) {
    if (lines.length > 0) lines.unshift(lines.pop() as string);
    change.from--;
    change.to--;
  }
}

export const HAS_WORD = /[\p{L}\p{N}]/u;

const holds = (lines: string[], part: string[]): boolean =>
  `\0${lines.join("\0")}\0`.includes(`\0${part.join("\0")}\0`);

/** Whether the other side has made this change already, perhaps together with more. */
const isMadeBy = (own: Change, other: Change): boolean =>
  own.from === other.from &&
  own.to === other.to &&
  (own.lines.join("") === other.lines.join("") ||
    (own.lines.some((line) => HAS_WORD.test(line)) && holds(other.lines, own.lines)));

/**
 * A paragraph that is added between others can begin with the blank line before it or with the one behind it. If the other
 * side has written in one of these blank lines, the paragraph goes behind that.
 */
function goBehind(added: Change[], written: Change[], common: string[]): void {
  for (const change of added)
    while (
      change.from === change.to &&
      change.lines[0] === common[change.from] &&
      written.some(({ from, to, lines }) => from <= change.from && change.from < to && lines.length > 0)
    ) {
      change.lines.push(change.lines.shift() as string);
      change.from++;
      change.to++;
    }
}

/** Whether one side only deletes lines, and the other only adds some between them. The added lines then stay. */
const isAddedAmongDeleted = (deleted: Change, added: Change): boolean =>
  deleted.lines.length === 0 && added.from === added.to;

const startsLine = (piece = "\n"): boolean => /^\r?\n/.test(piece);
const countLines = (pieces: string[]): number => pieces.filter(startsLine).length;
/** 0 if the change only adds to a line, or deletes something */
const addsLines = ({ lines }: Change): number => Math.min(countLines(lines), 1);

/** Whether `added` continues a line, but would end up in another one, since `change` adds or deletes lines before it. */
const isTornOff = (added: Change, change: Change, common: string[]): boolean =>
  change.from <= added.from &&
  added.from <= change.to &&
  !startsLine(added.lines[0]) &&
  (change.from < added.from || addsLines(added) > 0) &&
  countLines(common.slice(change.from, added.from)) !== countLines(change.lines);

/** Whether both change the same lines, or add lines at the same place that would then appear twice. */
function areAtOdds(own: Change, other: Change, common: string[], keepsAdded: boolean): boolean {
  if (isTornOff(own, other, common) || isTornOff(other, own, common)) return true;
  if (own.from < other.to && other.from < own.to)
    return !keepsAdded || (!isAddedAmongDeleted(own, other) && !isAddedAmongDeleted(other, own));
  if (own.lines.length === 0 || own.from > other.to || other.from > own.to) return false;
  return (
    holds(other.lines, own.lines) ||
    // Different additions may share a line such as "}".
    own.lines.some((line) => HAS_WORD.test(line) && other.lines.includes(line))
  );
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

/** Joins changes with no more than so many unchanged lines between them. */
function joinNear(changes: Change[], common: string[], most: number): Change[] {
  const joined: Change[] = [];
  for (const { from, to, lines } of changes) {
    const last = joined.at(-1);
    if (last && from - last.to <= most) {
      last.lines = [...last.lines, ...common.slice(last.to, from), ...lines];
      last.to = to;
    } else joined.push({ from, to, lines });
  }
  return joined;
}

const wordsOf = (line: string): string[] => line.match(/[\p{L}\p{N}]+/gu) ?? [];

/** Whether most words of the line are still there. */
function isReworded(before: string, after: string): boolean {
  const [words, present] = [wordsOf(before), wordsOf(after)];
  const known = new Set(words);
  return 2 * present.filter((word) => known.has(word)).length > Math.max(words.length, present.length);
}

/**
 * If a change rewords some lines, and adds or deletes others right below, this returns two changes. Others may have written
 * something between these lines, which then stays.
 */
function splitReworded({ from, to, lines }: Change, common: string[]): Change[] {
  const pairs = Math.min(lines.length, to - from);
  const isReplaced = lines.slice(0, pairs).some((line, index) => !isReworded(common[from + index], line));
  if (!pairs || isReplaced) return [{ from, to, lines }];
  const middle = from + pairs;
  return [
    { from, to: middle, lines: lines.slice(0, pairs) },
    { from: middle, to, lines: lines.slice(pairs) },
  ].filter((change) => change.from < change.to || change.lines.length > 0);
}

/** Where one side continues a line and the other adds lines below it, the sentence comes first. */
const inOrder = (a: Change, b: Change): number =>
  a.from - b.from || addsLines(a) - addsLines(b) || a.to - b.to;

/**
 * Whether lines are lost or doubled in the merged text. This happens if one side has put lines in another order, and the other
 * has changed some of them.
 */
function isTorn(merged: string[], [common, wanted, current]: string[][], changes: Change[]): boolean {
  const touched = changes.flatMap(({ from, to, lines }) => [...lines, ...common.slice(from, to)]);
  const counts = new Map(touched.filter((line) => HAS_WORD.test(line)).map((line) => [line, [0, 0, 0, 0]]));
  for (const [index, lines] of [merged, common, wanted, current].entries())
    for (const line of lines) {
      const count = counts.get(line);
      if (count) count[index]++;
    }
  return [...counts.values()].some(([found, before, own, others]) => {
    const expected = own + others - before;
    return found < Math.min(own, others, expected) || found > Math.max(others, expected);
  });
}

interface Options {
  patienceMs?: number;
  /** Lines stay that one side has added among those that the other has deleted. */
  keepsAdded?: boolean;
  /** Changes to `written` with so few unchanged lines between them are made together, or not at all. */
  nearLines?: number;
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
  { patienceMs = PATIENCE_MS, keepsAdded = true, nearLines = -1 }: Options = {},
): string | null {
  const lineBreak = [written, wanted, current].some((text) => text.includes("\r\n")) ? "\r\n" : "\n";
  // Each last line gets a line break for the comparison. Otherwise it would seem to change when a line is added below it.
  const [common, ...sides] = [written, wanted, current].map((text) =>
    sentencesOf(!text || text.endsWith("\n") ? text : text + lineBreak, lineBreak),
  );
  const [found, others] = sides.map((lines) => changesBetween(common, lines, patienceMs));
  goBehind(found, others, common);
  const apart = found.flatMap((change) => splitReworded(change, common));
  goBehind(others, apart, common);
  const wishes = joinNear(othersWin ? found : apart, common, nearLines);
  // A change that others have already made isn't made again.
  const missing = wishes.filter((change) => !others.some((other) => isMadeBy(change, other)));
  const own = missing.filter(
    (change) => !others.some((other) => areAtOdds(change, other, common, keepsAdded)),
  );
  if (own.length < missing.length && !othersWin) return null;
  const merged: string[] = [];
  let place = 0;
  for (const { from, to, lines } of [...own, ...others].sort(inOrder)) {
    for (; place < from; place++) merged.push(common[place]);
    for (const line of lines) merged.push(line);
    place = Math.max(place, to);
  }
  for (; place < common.length; place++) merged.push(common[place]);
  if (missing.length > 0 && isTorn(merged, [common, ...sides], [...missing, ...others])) return null;
  const text = merged.join("").slice(lineBreak.length);
  const isSurplus = text.endsWith(lineBreak) && !endsWithBreak(written, [wanted, current]);
  return isSurplus ? text.slice(0, -lineBreak.length) : text;
}
