import { isProse, sentencesOf, startsLine } from "../../contract/sentences";
import { changesBetween, isReworded } from "../../contract/textChanges";
import { type MergeOptions, withOthersChanges } from "../../contract/withOthersChanges";

/** Makes a line of each word, to merge single words. No text contains this. */
const WORD_END = "\uE000\n";

/** Whether nothing but words in sentences was changed. Single words of other changes could end up in a foreign sentence. */
const isCorrected = (before: string[], after: string[]): boolean =>
  changesBetween(before, after).every(
    ({ from, to, lines }) =>
      lines.length === to - from && lines.every((line, index) => isReworded(before[from + index], line)),
  );

/** `wanted` replaces the text `common`, of which somebody else has made `current` meanwhile. */
interface Sides {
  wanted: string;
  common: string;
  current: string;
}

/**
 * Returns the text with the changes of both sides. Where both have changed the same, it becomes as in `wanted` if `wantedWins`
 * is true; otherwise the result is null.
 */
export const mergeTexts = (filePath: string, sides: Sides, wantedWins: boolean): string | null =>
  isProse(filePath) ? mergeProse(sides, wantedWins) : merge(sides, wantedWins);

const merge = ({ wanted, common, current }: Sides, wantedWins: boolean, options?: MergeOptions) =>
  wantedWins
    ? withOthersChanges(current, common, wanted, true, options)
    : withOthersChanges(wanted, common, current, false, options);

/**
 * Sentences that the others have deleted or moved are so in the result too, also if `wanted` differs in some of their words.
 * The others can also have changed other words of the same sentence.
 */
function mergeProse(texts: Sides, wantedWins: boolean): string | null {
  const { sides, reworded } = withoutDeleted(texts);
  const merged = mergeSentences(sides, wantedWins);
  // Where a sentence was moved, it still has the words of `common`.
  return reworded.reduce((text, { from, to }) => text?.replace(from.trim(), () => to.trim()) ?? null, merged);
}

function mergeSentences(sides: Sides, wantedWins: boolean): string | null {
  const options = { keepsAdded: true };
  const merged = merge(sides, false, options);
  if (merged !== null) return merged;
  if (!isCorrected(sentencesOf(sides.common), sentencesOf(sides.wanted)))
    return wantedWins ? merge(sides, true, options) : null;
  const split = (text: string) => text.replaceAll(" ", ` ${WORD_END}`);
  const [wanted, common, current] = [sides.wanted, sides.common, sides.current].map(split);
  return merge({ wanted, common, current }, wantedWins)?.replaceAll(WORD_END, "") ?? null;
}

/**
 * Leaves the sentences out of `wanted` and `common` that differ only in some words, and that others have deleted. Returns how
 * these sentences are in both.
 */
function withoutDeleted({ wanted, common, current }: Sides) {
  const [before, after, now] = [wanted, common, current].map((text) => sentencesOf(text));
  const deleted = new Set(
    changesBetween(after, now).flatMap(({ from, to, lines }) =>
      lines.length > 0 ? [] : [...after.keys()].slice(from, to),
    ),
  );
  /** Without its first sentence, a line would go on where the one above it ends. */
  const mayGo = (place: number) =>
    deleted.has(place) &&
    (!startsLine(after[place]) || startsLine(after[place + 1] ?? "\n") || deleted.has(place + 1));
  const gone = [new Set<number>(), new Set<number>()];
  const reworded: { from: string; to: string }[] = [];
  let shift = 0;
  for (const { from, to, lines } of changesBetween(before, after)) {
    for (const [index, line] of lines.length === to - from ? lines.entries() : []) {
      const place = from + index;
      if (!isReworded(before[place], line) || !mayGo(place + shift)) continue;
      gone[0].add(place);
      gone[1].add(place + shift);
      reworded.push({ from: line, to: before[place] });
    }
    shift += lines.length - (to - from);
  }
  const [left, leftAfter] = [before, after].map((sentences, index) =>
    sentences
      .filter((_, place) => !gone[index].has(place))
      .join("")
      .slice(1),
  );
  return { sides: { wanted: left, common: leftAfter, current }, reworded };
}
