import type { AcceptedMap } from "../../contract";
import { mergeDiffParts } from "../../contract/diffParts";
import { diffTexts } from "../../contract/diffTexts";

/**
 * Returns a file's text with the changes that the user has accepted. `baseline` is the text before the changes, and
 * `proposed` is the text with all of them. With `withUndecided`, the result also has the changes that the user hasn't
 * decided on yet.
 */
export const acceptedText = (
  baseline: string,
  proposed: string,
  decisions: AcceptedMap,
  withUndecided = false,
): string => mergeDiffParts(diffTexts(baseline, proposed), decisions, withUndecided);

export interface ChangedLines {
  added: number;
  removed: number;
}

/** Counts the same lines as the review shows. */
export function countChangedLines(before: string, after: string): ChangedLines {
  const count = { added: 0, removed: 0 };
  for (const part of diffTexts(before, after)) {
    if (part.added) count.added += part.count ?? 0;
    if (part.removed) count.removed += part.count ?? 0;
  }
  return count;
}
