import { hasWord } from "./sentences";
import { changesBetween } from "./textChanges";

/** A heading or item gets another number when it's moved. */
const withoutNumber = (line: string): string => line.replace(/^([\s#]*)\d+\. /, "$1");

/**
 * One side may have moved lines from where they were in `common` to where they are in `moved`. This returns the other side's
 * text and `common` with these lines in their new order, and with their new numbers. So only changed words are left to merge.
 * What the other side has added stays below the same line, and so does a line that isn't in `moved` as it was.
 */
export function followMoves(text: string[], common: string[], moved: string[], patienceMs?: number) {
  const [own, before, after] = [text, common, moved].map((lines) => lines.map(withoutNumber));
  const places = new Map<string, number>();
  for (const [place, line] of after.entries()) places.set(line, places.has(line) ? -1 : place);
  const findPlace = (line: string) => places.get(line) ?? -1;

  /** What the other side has made of each line and added below it. The first is what it has added above all. */
  const kept: string[][] = [[], ...common.map(() => [])];
  let [line, next] = [0, 0];
  const end = { from: common.length, to: common.length, lines: [] };
  for (const { from, to, lines } of [...changesBetween(before, own, patienceMs), end]) {
    while (line < from) kept[++line].push(text[next++]);
    const at = from < to ? from + 1 : from;
    kept[at] = kept[at].concat(text.slice(next, next + lines.length));
    next += lines.length;
    line = to;
  }

  let place = -1;
  /** the line that comes to each place */
  const chosen = new Map<number, { index: number; isChanged: boolean }>();
  const copies = new Set<number>();
  const placed = common.map((old, index) => {
    const now = kept[index + 1];
    const found = after[place + 1] === before[index] ? place + 1 : findPlace(before[index]);
    if (found >= 0) {
      place = found;
      // Whoever moves a text may first copy it and then delete the old one. That in which the other side has written counts.
      const isChanged = now.length !== 1 || now[0] !== old;
      const other = chosen.get(found);
      if (other && !isChanged) copies.add(index);
      else {
        if (other && !other.isChanged) copies.add(other.index);
        chosen.set(found, { index, isChanged });
      }
      // If the other side has changed the line or its number too, both changes are left to merge.
      if (now.length === 0) return { index, place, old: moved[found], now };
      if (now[0] === old) return { index, place, old: moved[found], now: now.with(0, moved[found]) };
    } else if (before[index - 1] === after[place]) {
      // The blank line below a list stays there, also if the list's last item was moved.
      const below = findPlace(before[index + 1]);
      if (after[below - 1] === before[index]) return { index, place: below - 0.5, old, now };
    }
    return { index, place, old, now };
  });
  const ordered = placed.filter(({ index }) => !copies.has(index)).sort((a, b) => a.place - b.place);
  const ownLines = new Set(own);
  /** Whether one side has moved something below a line that the other has moved elsewhere. It's then unclear where it belongs. */
  const isTorn = ordered.some(({ index, now }, at) => {
    if (now.length === 0 || index - 1 === ordered[at - 1]?.index) return false;
    let above = at - 1;
    while (above > 0 && !hasWord(ordered[above].old)) above--;
    return ordered[above]?.now.length === 0 && ownLines.has(before[ordered[above].index]);
  });
  return {
    text: [...kept[0], ...ordered.flatMap(({ now }) => now)],
    common: ordered.map(({ old }) => old),
    isTorn,
  };
}
