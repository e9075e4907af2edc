import type { ReviewSnapshotEntry } from "../../../contract";
import { type AcceptedMap, countChanges, type DiffPart, diffSteps } from "../../../contract/diffParts";
import { diffTexts } from "../../../contract/diffTexts";
import { countDiffLineChanges, type LineChanges } from "../diffParts/countDiffLineChanges";
import { changesMovedWith } from "./changesMovedWith";

/** A file under review, compared line by line. Its changes are numbered from 0. */
export interface ReviewFileDiff {
  /** the file's path, whose extension decides how the code is coloured */
  name: string;
  parts: readonly DiffPart[];
}

/** The latest comparison of each file in each review. It's kept because every view and every decision needs it. */
const compared = new Map<string, { baseline: string; current: string; diff: ReviewFileDiff }>();
/** Limit for the length of all compared texts, in characters. The latest file is kept even if it's longer. */
const MOST_COMPARED = 10_000_000;
let comparedLength = 0;

function forgetCompared(snapshotId: string): void {
  const { baseline = "", current = "" } = compared.get(snapshotId) ?? {};
  comparedLength -= baseline.length + current.length;
  compared.delete(snapshotId);
}

type ReviewedTexts = Pick<
  ReviewSnapshotEntry,
  "snapshotId" | "filePath" | "baselineContent" | "currentContent"
>;

export function diffOf(file: ReviewedTexts): ReviewFileDiff {
  const { snapshotId, filePath } = file;
  const [baseline, current] = [file.baselineContent, file.currentContent ?? ""];
  const known = compared.get(snapshotId);
  if (known?.baseline === baseline && known.current === current) return known.diff;
  const diff = { name: filePath, parts: diffTexts(baseline, current) };
  forgetCompared(snapshotId);
  compared.set(snapshotId, { baseline, current, diff });
  comparedLength += baseline.length + current.length;
  for (const oldest of compared.keys()) {
    if (comparedLength <= MOST_COMPARED || oldest === snapshotId) break;
    forgetCompared(oldest);
  }
  return diff;
}

/** The numbers of the changes that aren't decided yet. */
export const undecidedChanges = ({ parts }: ReviewFileDiff, decisions: AcceptedMap): number[] =>
  Array.from({ length: countChanges(parts) }, (_, index) => index).filter((index) => !(index in decisions));

/**
 * Returns the decision on one change. If that has moved a text from or to another one, the decision holds for both, since the
 * text would otherwise be gone or stand there twice.
 */
export function decisionOn({ name, parts }: ReviewFileDiff, index: number, isAccepted: boolean): AcceptedMap {
  // A single change may be a very long text.
  const changes = countChanges(parts) === 1 ? [index] : changesMovedWith(index, name, parts);
  return Object.fromEntries(changes.map((change) => [change, isAccepted]));
}

/** Turns decided changes into unchanged lines: the added lines if accepted, the removed ones if rejected. */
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

export const countUndecidedLines = (file: ReviewedTexts, decisions: AcceptedMap): LineChanges =>
  countDiffLineChanges(applyHunkDecisions(diffOf(file), decisions).parts);
