import { hasWord, sentencesOf } from "../../../../contract/sentences";
import { type Change, changesBetween, countSame } from "../../../../contract/textChanges";
import type { TextChange } from "./mergeTexts";

/** Splits a text into words and single signs. */
const wordsOf = (text: string): string[] => text.split(/(?<![\p{L}\p{N}_])|(?![\p{L}\p{N}_])/u);

const COMMENT = /\s+(\/\/|\/\*|#|--) /;

/**
 * Returns the line with both changes if the first is made before the second, with a word between them. Indentation and a
 * comment at the end are apart from the words beside them.
 */
function joinChanges(line: string, first: string, second: string): string | null {
  const [words, firstWords, secondWords] = [line, first, second].map(wordsOf);
  const end = words.length - countSame(words, firstWords).tail;
  const start = countSame(words, secondWords).head;
  if (end > start) return null;
  const before = firstWords.slice(0, start - words.length || undefined).join("");
  const after = secondWords.slice(start).join("");
  const isIndentation = !before.trim() && /^\S/.test(after);
  const isComment = after.search(COMMENT) === 0 && before.search(COMMENT) < 0;
  const areApart = isIndentation || isComment || words.slice(end, start).some(hasWord);
  return areApart ? before + after : null;
}

/** Returns a change of several lines as one of each, if there are still as many. */
const byLine = ({ from, to, lines }: Change): Change[] =>
  lines.length === to - from
    ? lines.map((line, index) => ({ from: from + index, to: from + index + 1, lines: [line] }))
    : [{ from, to, lines }];

/**
 * The user and others may have changed the same line in different places. Returns the user's text, and the one that it began
 * from, as if others had changed such lines first. Also tells whether others have changed the indentation of further lines.
 */
export function takeOthersLines(own: string, { from, to }: TextChange, patienceMs: number) {
  const [before, ...sides] = [from, own, to].map((text) => sentencesOf(text));
  const [users, others] = sides.map((lines) => changesBetween(before, lines, patienceMs).flatMap(byLine));
  const isOneLine = ({ from, to, lines }: Change) =>
    to - from === 1 && lines.length === 1 && before[from].trim();
  const othersLines = new Map(others.filter(isOneLine).map(({ from, lines }) => [from, lines[0]]));
  const [written, begun] = [[...before], [...before]];
  for (const { from, to, lines } of users.toReversed()) {
    const [line, mine] = [before[from], lines.join("")];
    // Of several lines, nobody can tell which one it was, unless the user has written on at its end.
    const isSame = to - from === 1 && (lines.length === 1 || mine.startsWith(line));
    const theirs = isSame ? othersLines.get(from) : undefined;
    const joined = theirs && (joinChanges(line, theirs, mine) ?? joinChanges(line, mine, theirs));
    if (joined) {
      begun[from] = theirs;
      othersLines.delete(from);
    }
    written.splice(from, to - from, joined || mine);
  }
  const isIndented = [...othersLines].some(
    ([place, line]) => line.search(/\S/) !== before[place].search(/\S/),
  );
  return { own: written.join("").slice(1), from: begun.join("").slice(1), isIndented };
}
