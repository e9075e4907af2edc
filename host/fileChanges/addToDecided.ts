import type { AcceptedMap } from "../../contract";
import { countChanges, mergeDiffParts } from "../../contract/diffParts";
import { diffTexts } from "../../contract/diffTexts";
import { withOthersChanges } from "../../contract/withOthersChanges";

/**
 * The user has decided on the changes from `baseline` to `proposed`, which made the file `written`. Since then, somebody
 * else has made it `current`. Returns `baseline` and `proposed` with their work added, so that each decision can still be
 * undone. Returns null if the decisions wouldn't fit these texts.
 */
export function addToDecided(
  baseline: string,
  proposed: string,
  decisions: AcceptedMap,
  written: string,
  current: string,
): { baseline: string; proposed: string } | null {
  const before = withOthersChanges(baseline, written, current);
  const after = before === null ? null : withOthersChanges(proposed, written, current);
  if (before === null || after === null) return null;
  const parts = diffTexts(before, after);
  // Decisions are stored by the number of their change. If changes have joined or gone, the numbers mean others.
  const isNumberedAlike = countChanges(parts) === countChanges(diffTexts(baseline, proposed));
  const fits = isNumberedAlike && mergeDiffParts(parts, decisions, true) === current;
  return fits ? { baseline: before, proposed: after } : null;
}
