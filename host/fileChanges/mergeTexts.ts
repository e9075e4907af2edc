import { isProse, sentencesOf } from "../../contract/sentences";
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
export function mergeTexts(filePath: string, sides: Sides, wantedWins: boolean): string | null {
  const { wanted, common, current } = sides;
  if (isProse(filePath)) return mergeProse(sides, wantedWins);
  return wantedWins
    ? withOthersChanges(current, common, wanted, true)
    : withOthersChanges(wanted, common, current);
}

function mergeProse(sides: Sides, wantedWins: boolean): string | null {
  const texts = [sides.current, sides.common, leaveDeleted(sides)] as const;
  const options = { isProse: true, keepsAdded: true };
  const merged = withOthersChanges(...texts, false, options);
  if (merged !== null) return merged;
  const [current, common, wanted] = texts.map((text) => text.replaceAll(" ", ` ${WORD_END}`));
  if (isCorrected(sentencesOf(texts[1]), sentencesOf(texts[2])))
    return withOthersChanges(current, common, wanted, wantedWins)?.replaceAll(WORD_END, "") ?? null;
  return wantedWins ? withOthersChanges(...texts, true, options) : null;
}

/** Returns `wanted`, but with the sentences that others have deleted as they were, if only some words of them differ. */
function leaveDeleted({ wanted, common, current }: Sides): string {
  const [after, before, now] = [wanted, common, current].map((text) => sentencesOf(text));
  const deleted = new Set(
    changesBetween(before, now).flatMap(({ from, to, lines }) =>
      lines.length > 0 ? [] : before.slice(from, to),
    ),
  );
  // These were only moved.
  for (const sentence of now) deleted.delete(sentence);
  for (const { from, to, lines } of changesBetween(after, before))
    for (const [index, line] of lines.length === to - from ? lines.entries() : [])
      if (deleted.has(line) && isReworded(line, after[from + index])) after[from + index] = line;
  return after.join("").slice(1);
}
