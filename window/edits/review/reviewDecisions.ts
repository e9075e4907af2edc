import type { ReviewSnapshotEntry } from "../../../contract";
import { type AcceptedMap, countChanges, type DiffPart, diffSteps } from "../../../contract/diffParts";
import { diffTexts } from "../../../contract/diffTexts";
import { hasWord, isProse, sentencesOf } from "../../../contract/sentences";
import { countDiffLineChanges, type LineChanges } from "../diffParts/countDiffLineChanges";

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

/** Shorter sentences and lines, such as "```bash", can stand in several places without having been moved. */
const SHORTEST_MOVED = 15;

/** Marks and labels, such as "- " or "**Idea:** ", which a sentence can get or lose while it's moved. */
const MARKS_AND_LABELS = /:[^\p{L}\p{N}]+|^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu;

/**
 * Returns the texts by which removed or added lines are found in the place where they were moved from or to. In prose, each
 * sentence is one, since somebody may have written in a paragraph that was moved.
 */
function movableTexts(name: string, value = "", isWholeChange: boolean): Set<string> {
  const sentences = isProse(name) ? sentencesOf(value).flatMap((text) => text.split(MARKS_AND_LABELS)) : [];
  const known = sentences.filter(({ length }) => length >= SHORTEST_MOVED);
  return new Set(isWholeChange && hasWord(value) ? [value.trim(), ...known] : known);
}

/**
 * Returns the decision on one change. If it removes a text that another one adds, or the reverse, the decision holds for both,
 * since the text would otherwise be gone or stand there twice.
 */
export function decisionOn({ name, parts }: ReviewFileDiff, index: number, isAccepted: boolean): AcceptedMap {
  const changes = diffSteps(parts).filter((step) => step.kind === "change");
  // This one may be a very long text.
  if (changes.length === 1) return { [index]: isAccepted };
  const texts = changes.map(({ removed, added }) =>
    [removed, added].map((part) => movableTexts(name, part?.value, !(removed && added))),
  );
  /** the change that removes or adds a text, or undefined if there are several */
  const [removing, adding] = [0, 1].map((side) => {
    const places = new Map<string, number | undefined>();
    for (const [change, sides] of texts.entries())
      for (const text of sides[side]) places.set(text, places.has(text) ? undefined : change);
    return places;
  });
  const decided = new Set([index]);
  // This also goes through the changes that are added meanwhile.
  for (const change of decided)
    for (const text of texts[change].flatMap((side) => [...side])) {
      const [from, to] = [removing.get(text), adding.get(text)];
      if (from !== undefined && to !== undefined) decided.add(from).add(to);
    }
  return Object.fromEntries([...decided].map((change) => [change, isAccepted]));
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
