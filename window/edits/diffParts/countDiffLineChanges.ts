import { type AcceptedMap, type DiffPart, diffSteps } from "../../../contract/diffParts";
import { linesOf } from "../../../contract/diffTexts";

export interface LineChanges {
  added: number;
  removed: number;
}

const lineCount = (part?: DiffPart): number => (part ? (part.count ?? linesOf(part.value).length) : 0);

/** Counts the lines of all changes, or only of the accepted ones if there are decisions. */
export function countDiffLineChanges(parts: readonly DiffPart[], decisions: AcceptedMap = {}): LineChanges {
  const hasDecisions = Object.keys(decisions).length > 0;
  const sum = { added: 0, removed: 0 };
  for (const step of diffSteps(parts)) {
    if (step.kind === "unchanged" || (hasDecisions && !decisions[step.index])) continue;
    sum.added += lineCount(step.added);
    sum.removed += lineCount(step.removed);
  }
  return sum;
}
