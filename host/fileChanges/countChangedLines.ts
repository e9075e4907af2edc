/*
 * Adds up the sizes of the added and removed parts of a diff.
 */
import { diffTexts } from "../../contract/diffTexts";

export interface ChangedLines {
  added: number;
  removed: number;
}

/** Counts the same lines as the review shows. */
export function countChangedLines(before: string, after: string): ChangedLines {
  const count = { added: 0, removed: 0 };
  for (const part of diffTexts(before, after)) {
    // Unchanged parts have neither flag. Replacing one line counts as 1 added and 1 removed.
    if (part.added) count.added += part.count ?? 0;
    if (part.removed) count.removed += part.count ?? 0;
  }
  return count;
}
