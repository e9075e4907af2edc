import { type Change, changesBetween } from "../../contract/textChanges";

interface Words {
  words: string[];
  /**
   * By the place in `words` where a line begins: the number of this line, and of the first blank one above it. The end of the
   * text counts as a line too.
   */
  lineAt: Map<number, { line: number; blank: number }>;
}

/** Reads the words and signs of a text, without the signs that formatters add or remove. */
export function readWords(text: string): Words {
  const lines = text.replace(/\\?['"]/g, '"').split("\n");
  const all = lines.flatMap((line, index) =>
    (line.match(/[\p{L}\p{N}_$]+|\S/gu) ?? []).map((word) => ({ word, line: index })),
  );
  const wordAt = (place: number) => all[place]?.word ?? "";
  const isArrow = (place: number) => wordAt(place) === "=" && wordAt(place + 1) === ">";

  /** Whether these brackets are around a lone parameter, JSX or all that is returned or assigned. */
  function areSurplus(open: number, close: number): boolean {
    if (close === open + 2 && isArrow(close + 1)) return true;
    if (wordAt(open + 1) === "<" && wordAt(close - 1) === ">") return true;
    const begins = /^(return|=)$/.test(wordAt(open - 1)) || isArrow(open - 2);
    const isNextLine = all[close + 1]?.line !== all[close].line && /^[\w/]/.test(wordAt(close + 1));
    return begins && wordAt(open + 1) !== "{" && (isNextLine || /^[)\]},;]?$/.test(wordAt(close + 1)));
  }

  const surplus = new Set<number>();
  const open: number[] = [];
  for (const [place, { word }] of all.entries()) {
    if (word === ";" || (word === "," && /^[)\]}]$/.test(wordAt(place + 1)))) surplus.add(place);
    if (word === "(") open.push(place);
    const start = word === ")" ? open.pop() : undefined;
    if (start !== undefined && areSurplus(start, place)) surplus.add(start).add(place);
  }
  const words: string[] = [];
  const lineAt: Words["lineAt"] = new Map();
  let blank = 0;
  for (const [place, { word, line }] of all.entries()) {
    const isSurplus = surplus.has(place);
    if (isSurplus && word === "(") continue;
    if (!isSurplus && line >= blank) lineAt.set(words.length, { line, blank });
    if (!isSurplus) words.push(word);
    blank = line + 1;
  }
  return { words, lineAt: lineAt.set(words.length, { line: lines.length, blank }) };
}

/**
 * Returns where words were changed, and how many there are now. Where a line was added above one that begins with the same
 * words, those of the lower line can count as added. This then goes back to the beginning of the line.
 */
function placeChange({ from, to, lines: added }: Change, { words, lineAt }: Words) {
  let up = 0;
  while (up < added.length && !lineAt.has(from - up) && words[from - up - 1] === added.at(-up - 1)) up++;
  const back = from === to && lineAt.has(from - up) ? up : 0;
  return { from: from - back, to: to - back, count: added.length };
}

/** With "\r\n" as line breaks, each line ends with "\r". The last one gets it too, so that it's the same in another place. */
const linesOf = (text: string): string[] =>
  (text.includes("\r\n") && !text.endsWith("\n") ? `${text}\r` : text).split("\n");

const countBlank = (lines: string[]): number => lines.filter((line) => !line.trim()).length;

const PATIENCE_MS = 500;
/** Larger texts are data, which nobody formats on each save. */
const LARGEST = 1_000_000;

/**
 * A chat has made `written` of `baseline`, and then others have made `current` of it. Returns `written`, but with the chat's
 * own lines as they are in `current` wherever a formatter has only given them another form.
 */
export function withFormatOf(current: string, written: string, baseline: string): string {
  if (Math.max(current.length, written.length) > LARGEST) return written;
  const [lines, linesNow, linesBefore] = [written, current, baseline].map(linesOf);
  const own = changesBetween(lines, linesBefore);
  const [old, now] = [readWords(written), readWords(current)];
  const pieces: string[][] = [];
  let taken = 0;
  /** Takes the present form of these lines if the chat has written any of those from `first` up to `end`. */
  function takeOwn(from: number, to: number, formatted: string[], first = from, end = to): void {
    if (!own.some((change) => change.from < end && first < change.to)) return;
    pieces.push(lines.slice(taken, from), formatted);
    taken = to;
  }

  const starts = [...old.lineAt];
  const changes = changesBetween(old.words, now.words, PATIENCE_MS).map((change) => placeChange(change, old));
  let [next, same, shift] = [0, -1, 0];
  // The words from `same` up to the next change are in both texts.
  for (const { from, to, count } of [...changes, { from: Infinity, to: Infinity, count: 0 }]) {
    let last: { line: number; lineNow: number } | undefined;
    for (; starts[next]?.[0] <= from; next++) {
      const [place, { line, blank }] = starts[next];
      const there = place < same ? undefined : now.lineAt.get(place + shift);
      if (!there) continue;
      const formatted = last ? linesNow.slice(last.lineNow, there.blank) : [];
      // No formatter splits or joins paragraphs.
      if (last && countBlank(formatted) === countBlank(lines.slice(last.line, blank)))
        takeOwn(last.line, blank, formatted);
      // Blank lines belong to the lines on both sides. Beside a change of others, they can be theirs.
      if (place !== same && place !== from)
        takeOwn(blank, line, linesNow.slice(there.blank, there.line), blank - 1, line + 1);
      last = { line, lineNow: there.line };
    }
    // The next words can begin with the same line.
    next = Math.max(0, next - 1);
    shift += count - (to - from);
    same = to;
  }
  return [...pieces.flat(), ...lines.slice(taken)].join("\n").replace(/\r$/, "");
}
