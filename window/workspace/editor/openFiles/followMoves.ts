import { sentencesOf } from "../../../../contract/sentences";
import { changesBetween } from "../../../../contract/textChanges";

/** A heading or item gets another number when it's moved. */
const withoutNumber = (line: string): string => line.replace(/^([\s#]*)\d+\. /, "$1");

/** Each text gets a line break at its end. Otherwise the last paragraph would have no blank line behind it, as others do. */
const linesOf = (text: string): string[] => sentencesOf(text.endsWith("\n") ? text : `${text}\n`);

/**
 * Others may have moved paragraphs from where they were in `from` to where they are in `to`, and also reworded some. This puts
 * those of `from` and of the user's text into the new order and gives them their new numbers. So only new words are left to
 * merge. A paragraph that the user or others have changed stays below the one above it.
 */
export function followMoves(own: string, from: string, to: string, patienceMs: number) {
  const [before, users, after] = [from, own, to].map(linesOf);
  const newPlaces = new Map<string, number>();
  for (const [place, line] of after.map(withoutNumber).entries())
    newPlaces.set(line, newPlaces.has(line) ? -1 : place);

  let top: string[] = [];
  /** what the user has made of each line, and has added below it */
  const kept = before.map((line) => [line]);
  for (const change of changesBetween(before, users, patienceMs)) {
    kept.fill([], change.from, change.to);
    if (change.from === 0) top = change.lines;
    else kept[change.from - 1] = kept[change.from - 1].concat(change.lines);
  }

  let place = -1;
  const lines = before.map((line, index) => {
    const [first, ...added] = kept[index];
    const startsParagraph = index === 0 || before[index - 1] === "\n";
    const found = startsParagraph && first === line ? (newPlaces.get(withoutNumber(line)) ?? -1) : -1;
    if (found < 0) return { place, from: line, own: kept[index] };
    place = found;
    return { place, from: after[found], own: [after[found], ...added] };
  });
  lines.sort((a, b) => a.place - b.place);
  const textOf = (sentences: string[], former: string) =>
    sentences.join("").slice(1, former.endsWith("\n") ? undefined : -1);
  return {
    own: textOf([...top, ...lines.flatMap((line) => line.own)], own),
    from: textOf(
      lines.map((line) => line.from),
      from,
    ),
  };
}
