import { countDiffLineChanges, type LineChanges } from "../diffParts/countDiffLineChanges";
import {
  type AcceptedMap,
  countChanges,
  type DiffPart,
  diffSteps,
  mergeDiffParts,
} from "../diffParts/diffParts";
import { diffTexts } from "../diffParts/diffTexts";

/** A file under review, compared line by line. Its changes are numbered from 0. */
export interface ReviewFileDiff {
  /** tells the language */
  name: string;
  parts: readonly DiffPart[];
}

/** The latest comparison of each file: every view and every decision asks for it again. */
const compared = new Map<string, { baseline: string; current: string; diff: ReviewFileDiff }>();
/** in characters of both texts; the latest file is kept whatever its length */
const MOST_COMPARED = 10_000_000;
let comparedLength = 0;

function forgetCompared(path: string): void {
  const { baseline = "", current = "" } = compared.get(path) ?? {};
  comparedLength -= baseline.length + current.length;
  compared.delete(path);
}

export function parseReviewFileDiff(baseline: string, current: string, path: string): ReviewFileDiff {
  const known = compared.get(path);
  if (known?.baseline === baseline && known.current === current) return known.diff;
  const diff = { name: path || "file.txt", parts: diffTexts(baseline, current) };
  forgetCompared(path);
  compared.set(path, { baseline, current, diff });
  comparedLength += baseline.length + current.length;
  for (const oldest of compared.keys()) {
    if (comparedLength <= MOST_COMPARED || oldest === path) break;
    forgetCompared(oldest);
  }
  return diff;
}

export const countChangeBlocks = ({ parts }: ReviewFileDiff): number => countChanges(parts);

/** Decided changes become unchanged lines: those that were added, or those that were removed. */
export function applyHunkDecisions(diff: ReviewFileDiff, decisions: AcceptedMap): ReviewFileDiff {
  const parts = diffSteps(diff.parts).flatMap((step): DiffPart[] => {
    if (step.kind === "unchanged") return [step.part];
    const { index, removed, added } = step;
    if (!(index in decisions)) return [removed, added].filter((part) => part !== undefined);
    const kept = decisions[index] ? added : removed;
    return kept ? [{ value: kept.value, count: kept.count }] : [];
  });
  return { ...diff, parts };
}

/** The file as the decisions leave it; what isn't decided stays as it is now. */
export const mergeHunkDecisions = (
  baseline: string,
  current: string,
  decisions: AcceptedMap,
  path: string,
): string => mergeDiffParts(parseReviewFileDiff(baseline, current, path).parts, decisions, true);

export const undecidedHunkIndices = (count: number, decisions: AcceptedMap): number[] =>
  Array.from({ length: count }, (_, index) => index).filter((index) => !(index in decisions));

/** The lines of the changes that are still to be decided. */
export const reviewDiffStats = (
  baseline: string,
  current: string,
  decisions: AcceptedMap,
  path: string,
): LineChanges =>
  countDiffLineChanges(applyHunkDecisions(parseReviewFileDiff(baseline, current, path), decisions).parts);

/** Shows a decision at once and takes it back when it couldn't be written. */
export async function runOptimisticWrite(
  previous: AcceptedMap,
  next: AcceptedMap,
  setDecisions: (decisions: AcceptedMap) => void,
  write: () => Promise<boolean>,
): Promise<boolean> {
  setDecisions(next);
  const isWritten = await write();
  if (!isWritten) setDecisions(previous);
  return isWritten;
}
