import { hasWord, sentencesOf } from "../../contract/sentences";
import { type Change, changesBetween, wordsOf } from "../../contract/textChanges";
import { makeChanges } from "../../contract/withOthersChanges";
import { withFormatOf } from "./withFormatOf";

/** Whether most words of these lines are among the others, as when somebody has changed the lines. */
function areReworded(lines: string[], others: string[]): boolean {
  const [words, present] = [lines, others].map((text) => wordsOf(text.join("")));
  const known = new Set(present);
  return 2 * words.filter((word) => known.has(word)).length > words.length;
}

/**
 * A chat has made `written` of `baseline`, and then others have made `current` of it. Returns `written` as a formatter has left
 * it, and without those of the chat's changes that aren't in `current`, since the user has undone them or Git has put another
 * version there.
 */
export function ownText(current: string, written: string, baseline: string): string {
  const formatted = withFormatOf(current, written, baseline);
  const [before, after, now] = [baseline, formatted, current].map((text) => sentencesOf(text));
  const present = changesBetween(before, now);
  const added = new Set(present.flatMap(({ lines }) => lines.filter(hasWord)));
  const isThere = ({ from, to, lines }: Change) => {
    // A bracket or blank line looks the same whoever has written it. So it stays the chat's.
    if (![...before.slice(from, to), ...lines].some(hasWord)) return true;
    if (lines.some((line) => added.has(line))) return true;
    return present.some((change) => {
      const [start, end] = [Math.max(from, change.from), Math.min(to, change.to)];
      if (start > end) return false;
      return before.slice(start, end).some(hasWord) || areReworded(lines, change.lines);
    });
  };
  return makeChanges(changesBetween(before, after).filter(isThere), before).join("").slice(1);
}
