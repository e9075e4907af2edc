import { type AcceptedMap, type DiffPart, diffSteps } from "../../../contract/diffParts";
import { diffTexts, linesOf } from "../../../contract/diffTexts";

/** The part of a file that an edit changes, with a few lines around it. */
export interface ChangedLines {
  /** the part's first line, counted from 1 */
  line: number;
  before: string;
  after: string;
}

const CONTEXT_LINES = 3;

const REST: DiffPart = { value: "", omitted: true };
const omitted = (count: number): DiffPart[] => (count > 0 ? [{ value: "", count, omitted: true }] : []);

/** Leaves out the unchanged lines, except those beside a change. */
export function omitUnchanged(parts: readonly DiffPart[]): DiffPart[] {
  return parts.flatMap((part, place): DiffPart[] => {
    const isPlain = typeof part.value === "string" && part.oldValue === undefined;
    if (part.added || part.removed || part.omitted || !isPlain) return [part];
    const lines = linesOf(part.value);
    const first = place === 0 ? 0 : CONTEXT_LINES;
    const last = Math.max(first, lines.length - (place === parts.length - 1 ? 0 : CONTEXT_LINES));
    if (last - first < 2) return [part];
    const keep = (from: number, to?: number): DiffPart[] => {
      const kept = lines.slice(from, to);
      return kept.length ? [{ value: kept.join(""), count: kept.length }] : [];
    };
    return [...keep(0, first), ...omitted(last - first), ...keep(last)];
  });
}

/** The diff of a whole file, without the lines that are far from the changes. */
export const partsOfChange = ({ line, before, after }: ChangedLines): DiffPart[] => [
  ...omitted(line - 1),
  ...omitUnchanged(diffTexts(before, after)),
  ...(before ? [REST] : []),
];

/**
 * Adds the omitted lines, read from the file, to the edit's parts. Returns undefined if the edit's own lines
 * aren't as the decisions left them. The omitted lines may have changed, unless that moved the edit's lines.
 */
export function completeParts(
  parts: readonly DiffPart[],
  decisions: AcceptedMap,
  fileText: string,
): DiffPart[] | undefined {
  const lines = linesOf(fileText);
  let place = 0;
  const take = (count: number): string => {
    place += count;
    return lines.slice(place - count, place).join("");
  };
  const complete: DiffPart[] = [];
  for (const step of diffSteps(parts)) {
    if (step.kind === "change") {
      const { index, removed, added } = step;
      const { value = "" } = (decisions[index] ? added : removed) ?? {};
      if (take(linesOf(value).length) !== value) return undefined;
      complete.push(...[removed, added].filter((part) => part !== undefined));
    } else if (step.part.omitted) {
      const { count = Math.max(0, lines.length - place) } = step.part;
      complete.push({ value: take(count), count });
    } else {
      if (take(linesOf(step.part.value).length) !== step.part.value) return undefined;
      complete.push(step.part);
    }
  }
  return place === lines.length ? complete : undefined;
}
