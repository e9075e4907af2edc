import { hasWord, isProse, sentencesOf, startsLine } from "../../../../contract/sentences";
import { countSame } from "../../../../contract/textChanges";
import { withOthersChanges } from "../../../../contract/withOthersChanges";
import { takeOthersLines } from "./takeOthersLines";

/** A change of a text. Both are normalized. */
export interface TextChange {
  from: string;
  to: string;
}

/** Whose text stays in the lines that both the user and others have changed. */
export type Winner = "user" | "others";

/** How long the window may look for the changes between two texts. */
export const PATIENCE_MS = 20;
/** Merging a larger text would hold up the window. */
export const MOST_MERGED_CHARACTERS = 500_000;

/**
 * Where the user keeps their text, they also keep it where others have changed something so close to it. In code, that may
 * belong together. In prose, each sentence stands for itself, unless others have put a wholly different text there.
 */
function nearLinesIn({ from, to }: TextChange, isInProse: boolean): number {
  if (!isInProse) return 2;
  const known = new Set(sentencesOf(to));
  const isReworked = sentencesOf(from).some((sentence) => hasWord(sentence) && known.has(sentence));
  return isReworked ? 0 : Number.POSITIVE_INFINITY;
}

const FORM = /[\s"'`;,]+/g;
/** Whether nothing but the text's form has changed, as by a program that formats each saved file. */
const isOnlyFormatted = ({ from, to }: TextChange): boolean =>
  from.replace(FORM, "") === to.replace(FORM, "");

/**
 * Returns the user's text with a change by others. If both have changed the same sentences or lines, and nobody wins, the
 * result is null. `path` tells whether the text is code.
 */
export function merge(text: string, change: TextChange, path: string, winner: Winner): string;
export function merge(text: string, change: TextChange, path?: string): string | null;
export function merge(text: string, change: TextChange, path = "", winner?: Winner): string | null {
  const { from, to } = change;
  if (text === from) return to;
  if (text === to || from === to) return text;
  // Where no merge is possible, the chosen text counts as a whole.
  const whole = winner ? { user: text, others: to }[winner] : null;
  if (text.length > MOST_MERGED_CHARACTERS) return whole;
  const options = { patienceMs: PATIENCE_MS, isProse: isProse(path) };
  const merged =
    winner === "user"
      ? withOthersChanges(to, from, text, true, {
          ...options,
          nearLines: nearLinesIn(change, options.isProse),
        })
      : withOthersChanges(text, from, to, winner === "others", options);
  if (merged !== null || winner) return merged ?? whole;
  const users = takeOthersLines(text, change, PATIENCE_MS);
  const both = withOthersChanges(users.own, users.from, to, false, options);
  // A line that the user goes on writing is formatted with the next save. But its indentation can have a meaning.
  if (both !== null || users.isIndented || !isOnlyFormatted(change)) return both;
  // As in prose, no other line depends on it.
  return withOthersChanges(to, users.from, users.own, true, { ...options, isProse: true });
}

/**
 * Returns the part of the text that depends on who wins: `before` is what the user makes of it, `after` what others do. It
 * begins in `line`.
 */
export function disputedText(text: string, change: TextChange, path: string) {
  const [own, others] = (["user", "others"] as const).map((winner) =>
    sentencesOf(merge(text, change, path, winner)),
  );
  const { head, tail } = countSame(own, others);
  // Each sentence begins with the line break or space before it.
  const [before, after] = [own, others].map((sentences) =>
    sentences
      .slice(head, sentences.length - tail)
      .join("")
      .replace(/^\s/, ""),
  );
  return { line: own.slice(0, head + 1).filter(startsLine).length, before, after };
}
