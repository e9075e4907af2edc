import type { AcceptedMap, DiffPart } from "../../../contract/diffParts";
import { LogCategory, logger } from "../../logger";
import { countDiffLineChanges, type LineChanges } from "../diffParts/countDiffLineChanges";
import type { FileDiff } from "../fileDiffs/types";

/** The line counts of each diff. Its list of parts never changes, so the lines are counted only once. */
const counts = new WeakMap<readonly DiffPart[], LineChanges | undefined>();

function countAll(parts: readonly DiffPart[]): LineChanges | undefined {
  if (!counts.has(parts)) counts.set(parts, count(parts));
  return counts.get(parts);
}

function count(parts: readonly DiffPart[], decisions?: AcceptedMap): LineChanges | undefined {
  try {
    return countDiffLineChanges(parts, decisions);
  } catch (error) {
    logger.warn(LogCategory.RENDERER, `[FILE-STATUS-DISPLAY] Unable to get diff summary: ${error}`);
    return undefined;
  }
}

const NO_PARTS: DiffPart[] = [];

/** The line counts of an edit's changes, or only of the accepted ones if there are decisions. */
export function summaryOf(
  { status, diffMergeResults }: FileDiff,
  decisions?: AcceptedMap,
): LineChanges | undefined {
  if (status !== "done") return undefined;
  const parts = diffMergeResults?.diffPartsList ?? NO_PARTS;
  return decisions ? count(parts, decisions) : countAll(parts);
}
