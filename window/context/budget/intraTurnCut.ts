/*
 * Works on the unit list of a reply and expresses each cut as the index of the first unit that
 * stays. selectIntraTurnContentSplit starts from an earlier cut, given by the caller or found
 * again by resolveIntraTurnCutIndex, and rates the later positions by their size and surroundings.
 * Both rely on the order of the units, and tool call ids serve as anchors when a stored index no
 * longer fits.
 */
import type { AssistantMessageData, IntraTurnSummary } from "../../../contract";
import { listContextUnits } from "./contextUnits";
import type { ContentSplit, ContextUnit } from "./types";

/** Finds the place where a long reply is cut. A summary replaces the part before the cut. */

export const DEFAULT_COVER_FRACTION = 0.8;
export const MAX_COVER_FRACTION = 0.95;
const MIN_COVER_FRACTION = 0.05;
/** a text of at least this many tokens probably begins something new, so a cut before it is preferred */
const LARGE_TEXT = 400;
/**
 * This is a share of the reply's total size, not of the part that is still uncovered.
 */
const TOLERANCE = 0.02;

const isText = ({ toolCallIds }: ContextUnit): boolean => toolCallIds.length === 0;

/**
 * A missing or non-finite value becomes 0, and a fraction is rounded down.
 */
const within = (value: number | undefined, most: number): number =>
  Number.isFinite(value) ? Math.min(most, Math.max(0, Math.floor(value as number))) : 0;

/** Finds the place of a stored summary's cut, although the reply may have changed since. */
export function resolveIntraTurnCutIndex(
  data: AssistantMessageData,
  { cutSegmentIndex: stored, coveredToolCallIds, cutTextSegmentCount }: IntraTurnSummary,
): number {
  const units = listContextUnits(data);
  const lastCovered = lastUnitWithNewCall(units, new Set(coveredToolCallIds));
  if (lastCovered < 0) return within(stored, units.length);
  const cut = lastCovered + 1;

  // The number of texts is a firmer guide than the index, because it doesn't depend on how the
  // calls are grouped. Texts after the last covered call are added until the count is reached, or
  // until another call comes.
  if (Number.isFinite(cutTextSegmentCount)) {
    let texts = units.slice(0, cut).filter(isText).length;
    let end = cut;
    while (end < units.length && isText(units[end]) && texts < cutTextSegmentCount) {
      texts++;
      end++;
    }
    return end;
  }
  // The stored index is used only if it adds nothing but texts after the last covered call.
  // Otherwise a call without a summary would be hidden.
  const isValid = Number.isFinite(stored) && stored >= cut && stored <= units.length;
  return isValid && units.slice(cut, Math.floor(stored)).every(isText) ? Math.floor(stored) : cut;
}

/**
 * A repeated id counts only where it stands first. With the units a, b, a and only "a" covered,
 * the result is 0, so "b" isn't taken in by mistake.
 */
function lastUnitWithNewCall(units: readonly ContextUnit[], covered: ReadonlySet<string>): number {
  const seen = new Set<string>();
  let last = -1;
  for (const [index, { toolCallIds }] of units.entries()) {
    if (toolCallIds.some((id) => covered.has(id) && !seen.has(id))) last = index;
    for (const id of toolCallIds) seen.add(id);
  }
  return last;
}

interface Candidate {
  cut: number;
  /** the size of everything before the cut */
  size: number;
  distance: number;
  score: number;
}

/** Chooses where to cut, so that the summary covers about `coverFraction` of what has none yet. */
export function selectIntraTurnContentSplit(
  data: AssistantMessageData,
  coverFraction = DEFAULT_COVER_FRACTION,
  priorCut?: number,
  protectedIds?: ReadonlySet<string>,
): ContentSplit {
  const units = listContextUnits(data);
  if (units.every(isText))
    return { coveredToolCallIds: [], cutSegmentIndex: 0, totalSize: 0, coveredSize: 0 };

  const firstProtected = units.findIndex(({ toolCallIds }) =>
    toolCallIds.some((id) => protectedIds?.has(id)),
  );
  // A cut may be at the boundary but not behind it, because the unit at the cut itself stays.
  const boundary = firstProtected < 0 ? units.length : firstProtected;
  const summary = data.intraTurnSummary;
  const start = Number.isFinite(priorCut)
    ? within(priorCut, units.length)
    : summary
      ? resolveIntraTurnCutIndex(data, summary)
      : 0;

  // Each entry is the size of everything before that unit, so sizes[cut] is what a cut covers.
  // Units of 600, 600 and 500 give 0, 600, 1200 and 1700.
  const sizes = [0];
  for (const { size } of units) sizes.push((sizes.at(-1) as number) + size);
  const totalSize = sizes[units.length];
  const splitAt = (cut: number): ContentSplit => ({
    coveredToolCallIds: [...new Set(units.slice(0, cut).flatMap(({ toolCallIds }) => toolCallIds))],
    cutSegmentIndex: cut,
    totalSize,
    coveredSize: sizes[cut],
  });

  const rest = Math.max(0, totalSize - sizes[start]);
  const share = Math.min(MAX_COVER_FRACTION, Math.max(MIN_COVER_FRACTION, coverFraction));
  // The share applies only to what follows the earlier cut. If 1000 of 2000 are covered, a share
  // of 0.8 aims at 1800, and the ceiling is 1950.
  const target = sizes[start] + rest * share;
  const ceiling = sizes[start] + rest * MAX_COVER_FRACTION;

  const firstCall = units.findIndex((unit) => !isText(unit));
  const possible = units
    .map((_, index): Candidate => candidateAt(units, sizes, index, target))
    .filter(({ cut }) => cut > start && cut < units.length && cut <= boundary);
  // A cut behind the first call is preferred, since one before it would cover only texts.
  const withCalls = possible.filter(({ cut }) => cut > firstCall);
  const eligible = withCalls.length > 0 ? withCalls : possible;
  // With no position left, the earlier cut stays. The exception is a single unprotected unit at
  // the end, which is then covered too.
  if (eligible.length === 0)
    return splitAt(start === units.length - 1 && boundary === units.length ? units.length : start);

  const nearest = Math.min(...eligible.map(({ distance }) => distance));
  const low = eligible.filter(({ size }) => size <= ceiling);
  const near = low.filter(({ distance }) => distance <= nearest + TOLERANCE * totalSize);
  // Positions near the target come first, then any under the ceiling, then the rest. The score
  // decides within the chosen list, and the distance only breaks ties.
  const preferred = [near, low, eligible].find(({ length }) => length > 0) as Candidate[];
  const best = preferred.reduce((best, one) =>
    one.score > best.score || (one.score === best.score && one.distance < best.distance) ? one : best,
  );
  return splitAt(best.cut);
}

function candidateAt(
  units: readonly ContextUnit[],
  sizes: readonly number[],
  cut: number,
  target: number,
): Candidate {
  const next = units[cut];
  const isBeforeLargeText = isText(next) && next.size >= LARGE_TEXT;
  const isAfterTool = cut > 0 && !isText(units[cut - 1]);
  return {
    cut,
    size: sizes[cut],
    distance: Math.abs(sizes[cut] - target),
    score: (isBeforeLargeText ? 2 : 0) + (isAfterTool ? 1 : 0),
  };
}
