import { sentencesOf, startsLine } from "../../contract/sentences";
import { changesBetween, isReworded } from "../../contract/textChanges";
import { withOthersChanges } from "../../contract/withOthersChanges";

/** Makes a line of each word, to merge single words. No text contains this. */
const WORD_END = "\uE000\n";

/** Whether nothing but words in sentences was changed. Single words of other changes could end up in a foreign sentence. */
const isCorrected = (before: string[], after: string[]): boolean =>
  changesBetween(before, after).every(
    ({ from, to, lines }) =>
      lines.length === to - from && lines.every((line, index) => isReworded(before[from + index], line)),
  );

/**
 * A chat has made `wanted` of `common`, and others have made `current` of it. Returns the text with the changes of both. Where
 * the chat has only changed words in a sentence, others can have changed other words there. What is at odds becomes as in
 * `wanted` if `wantedWins` is true; otherwise the result is null.
 */
export function mergeProse(
  wanted: string,
  common: string,
  current: string,
  wantedWins = false,
): string | null {
  const options = { keepsAdded: true };
  const merged = withOthersChanges(wanted, common, current, false, options);
  if (merged !== null) return merged;
  if (!isCorrected(sentencesOf(common), sentencesOf(wanted)))
    return wantedWins ? withOthersChanges(current, common, wanted, true, options) : null;
  const [own, before, others] = [wanted, common, current].map((text) => text.replaceAll(" ", ` ${WORD_END}`));
  const words = wantedWins
    ? withOthersChanges(others, before, own, true)
    : withOthersChanges(own, before, others);
  return words?.replaceAll(WORD_END, "") ?? null;
}

/**
 * A chat has changed a text, and others have changed it since. Returns the baseline with what these others have done. A
 * sentence that they have deleted or moved is so in the baseline too, also if the chat had corrected it before.
 */
export function addToProse(
  baseline: string,
  written: string,
  current: string,
  baselineWins: boolean,
): string | null {
  const { before, after, corrected } = withoutDeleted(baseline, written, current);
  const merged = mergeProse(before, after, current, baselineWins);
  return corrected.reduce((text, [old, now]) => text?.replace(now.trim(), () => old.trim()) ?? null, merged);
}

/**
 * Leaves the sentences out of the first two texts that the chat has only corrected, and that others have deleted since.
 * Returns these sentences as they were before and after the correction.
 */
function withoutDeleted(...texts: [baseline: string, written: string, current: string]) {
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
  const corrected: [old: string, now: string][] = [];
  let shift = 0;
  for (const { from, to, lines } of changesBetween(before, after)) {
    for (const [index, line] of lines.length === to - from ? lines.entries() : []) {
      const place = from + index;
      if (!isReworded(before[place], line) || !mayGo(place + shift)) continue;
      gone[0].add(place);
      gone[1].add(place + shift);
      corrected.push([before[place], line]);
    }
    shift += lines.length - (to - from);
  }
  const [left, leftAfter] = [before, after].map((sentences, index) =>
    sentences
      .filter((_, place) => !gone[index].has(place))
      .join("")
      .slice(1),
  );
  return { before: left, after: leftAfter, corrected };
}
