import { changesBetween, isReworded, sentencesOf, startsLine } from "../../contract/textChanges";
import { withOthersChanges } from "../../contract/withOthersChanges";

/** Makes a line of each word, to merge single words. No text contains this. */
const WORD_END = "\uE000\n";

/**
 * Returns the baseline with what others have changed in a text, like `withOthersChanges`. In prose, each word can be changed
 * by itself, and a deleted sentence is gone, also if the chat had corrected it before.
 */
export function mergeProse(
  baseline: string,
  written: string,
  current: string,
  baselineWins: boolean,
): string | null {
  const [before, after] = withoutDeleted(baseline, written, current);
  const options = { keepsAdded: true };
  if (baselineWins) return withOthersChanges(current, after, before, true, options);
  const merged = withOthersChanges(before, after, current, false, options);
  if (merged !== null) return merged;
  const [wanted, common, present] = [before, after, current].map((text) =>
    text.replaceAll(" ", ` ${WORD_END}`),
  );
  return withOthersChanges(wanted, common, present)?.replaceAll(WORD_END, "") ?? null;
}

/** Leaves the sentences out of the first two texts that the chat has only corrected, and that others have deleted since. */
function withoutDeleted(...texts: [baseline: string, written: string, current: string]): string[] {
  const [before, after, now] = texts.map((text) => sentencesOf(text));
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
  let shift = 0;
  for (const { from, to, lines } of changesBetween(before, after)) {
    for (let place = from; place < to; place++)
      if (
        lines.length === to - from &&
        isReworded(before[place], lines[place - from]) &&
        mayGo(place + shift)
      ) {
        gone[0].add(place);
        gone[1].add(place + shift);
      }
    shift += lines.length - (to - from);
  }
  return [before, after].map((sentences, index) =>
    sentences
      .filter((_, place) => !gone[index].has(place))
      .join("")
      .slice(1),
  );
}
