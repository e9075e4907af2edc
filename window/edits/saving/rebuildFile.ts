import { type AcceptedMap, decideAll, mergeDiffParts } from "../diffParts/diffParts";
import type { FileDiff } from "../fileDiffs/types";

export interface DecidedEdit {
  diff: FileDiff;
  decisions: AcceptedMap;
}

/** What the file holds with these decisions; null when the edit made it and nothing of that is kept. */
function textOf({ diff, decisions }: DecidedEdit): string | null {
  const parts = diff.diffMergeResults?.diffPartsList ?? [];
  const text = mergeDiffParts(parts, decisions);
  const isKept = Object.values(decisions).includes(true);
  return diff.isNewFile && !isKept && !text.trim() ? null : text;
}

/** Every text that this edit itself can have left in the file. */
function canHaveLeft(diff: FileDiff, text: string | null): boolean {
  const all = decideAll(diff.diffMergeResults?.diffPartsList ?? [], true);
  return [{}, diff.currState ?? {}, all].some(
    (decisions) => (textOf({ diff, decisions }) ?? "") === (text ?? ""),
  );
}

/**
 * Takes a file through its edits, in the order given. An edit that isn't in the file now is passed over.
 * Nothing comes back when the file holds what no edit has left there: somebody else has changed it.
 */
export function rebuildFile(
  onDisk: string | null,
  edits: readonly DecidedEdit[],
): { text: string | null } | undefined {
  let text = onDisk;
  let isFound = false;
  for (const edit of edits) {
    if (canHaveLeft(edit.diff, text)) {
      text = textOf(edit);
      isFound = true;
    } else if (isFound) return undefined;
  }
  return isFound ? { text } : undefined;
}
