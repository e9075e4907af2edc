import { diffArrays, diffLines } from "diff";
import type { DiffPart } from "./diffParts";
import { hasWord } from "./sentences";
import { isReworded } from "./textChanges";

/** If more lines differ, the whole text counts as changed. Finding the changed lines would block the window. */
const MOST_CHANGED_LINES = 4000;

export const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? [];

/** Compares two texts line by line. Changes of indentation and line ends count too. */
export function diffTexts(oldText: string, newText: string): DiffPart[] {
  const found = diffLines(oldText, newText, { maxEditLength: MOST_CHANGED_LINES });
  if (!found) return partsOf(linesOf(oldText), linesOf(newText));
  return pairReworded(
    found.map(({ value, count, added, removed }) => ({
      value,
      count,
      ...(added && { added }),
      ...(removed && { removed }),
    })),
  );
}

/** `before` has become `after`. */
function partsOf(before: string[], after: string[]): DiffPart[] {
  const [value, old] = [after.join(""), before.join("")];
  if (value === old) return [{ value, count: after.length }];
  return [
    { value: old, count: before.length, removed: true },
    { value, count: after.length, added: true },
  ].filter(({ count }) => count);
}

const isUnchanged = ({ added, removed }: DiffPart) => !added && !removed;

/**
 * All blank lines are alike. So where paragraphs were reworded and a blank line was added or deleted above them, each new
 * paragraph would stand beside the former text of its neighbour. This looks at the places where only lines without a word
 * lie between changes, and puts each reworded line beside its own former text.
 */
function pairReworded(parts: DiffPart[]): DiffPart[] {
  const places: DiffPart[][] = [[]];
  for (const part of parts) {
    if (isUnchanged(part) && hasWord(part.value)) places.push([part], []);
    else places[places.length - 1].push(part);
  }
  const joined: DiffPart[] = [];
  for (const part of places.flatMap((place) => compareWords(place) ?? place)) {
    const last = joined.at(-1);
    if (!last || !isUnchanged(last) || !isUnchanged(part)) joined.push(part);
    else
      joined.splice(-1, 1, { value: last.value + part.value, count: (last.count ?? 0) + (part.count ?? 0) });
  }
  return joined;
}

/** If more lines were added or deleted in one place, it stays as it is, since comparing words takes long. */
const MOST_MOVED_LINES = 30;

function compareWords(place: DiffPart[]): DiffPart[] | undefined {
  if (!place.slice(1, -1).some(isUnchanged)) return undefined;
  const before = place.flatMap(({ value, added }) => (added ? [] : linesOf(value)));
  const after = place.flatMap(({ value, removed }) => (removed ? [] : linesOf(value)));
  const found = diffArrays(before, after, {
    comparator: (old, now) => old === now || isReworded(old, now),
    maxEditLength: MOST_MOVED_LINES,
  });
  return found?.flatMap(({ count, added, removed }) => {
    const old = added ? [] : before.splice(0, count);
    const now = removed ? [] : after.splice(0, count);
    const isSame = (line: number) => old[line] === now[line];
    const starts = [...Array(count).keys()].filter((line) => !line || isSame(line) !== isSame(line - 1));
    return starts.flatMap((start, run) =>
      partsOf(old.slice(start, starts[run + 1]), now.slice(start, starts[run + 1])),
    );
  });
}
