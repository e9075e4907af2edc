import { type AcceptedMap, type DiffPart, decideAll, mergeDiffParts } from "../../../contract/diffParts";
import { withOthersChanges } from "../../../contract/withOthersChanges";
import { completeParts } from "../diffParts/omittedLines";
import { isOfTool } from "../fileDiffs/chatDiffs";
import type { FileDiff } from "../fileDiffs/types";

export interface DecidedEdit {
  diff: FileDiff;
  decisions: AcceptedMap;
}

const partsOf = (diff: FileDiff): readonly DiffPart[] => diff.diffMergeResults?.diffPartsList ?? [];

/** The file's text with these decisions; null when the edit created the file and none of it is kept. */
function textOf({ diff, decisions }: DecidedEdit, parts = partsOf(diff)): string | null {
  const text = mergeDiffParts(parts, decisions);
  const isKept = Object.values(decisions).includes(true);
  return diff.isNewFile && !isKept && !text.trim() ? null : text;
}

/**
 * The parts of the edit's diff, with the lines that it omits taken from the file. Undefined if the file's text
 * can't result from this edit, whatever the user decided on it.
 */
export function findPartsIn(diff: FileDiff, text: string | null): readonly DiffPart[] | undefined {
  const parts = partsOf(diff);
  const possible = [diff.currState ?? {}, decideAll(parts, true), {}];
  if (parts.some(({ omitted }) => omitted))
    return firstOf(possible, (decisions) => completeParts(parts, decisions, text ?? ""));
  return possible.some((decisions) => (textOf({ diff, decisions }) ?? "") === (text ?? ""))
    ? parts
    : undefined;
}

function firstOf<Value, Result>(values: readonly Value[], find: (value: Value) => Result | undefined) {
  for (const value of values) {
    const found = find(value);
    if (found !== undefined) return found;
  }
  return undefined;
}

/** The new text if somebody has changed other lines of the file since the reply proposed the edit. */
function besideOthersChanges(onDisk: string | null, edit: DecidedEdit): { text: string } | undefined {
  const { diffId, currState = {} } = edit.diff;
  // A tool writes its edit without the user's decisions, so the decisions don't show what the file held.
  if (isOfTool(diffId)) return undefined;
  const [written, wanted] = [textOf({ ...edit, decisions: currState }), textOf(edit)];
  if (onDisk === null || written === null || wanted === null) return undefined;
  // This character replaces bytes that couldn't be read as text. Writing it back would lose them.
  if (onDisk.includes("\uFFFD")) return undefined;
  const text = withOthersChanges(wanted, written, onDisk);
  return text === null ? undefined : { text };
}

/**
 * Applies the decisions on the edits to the file, in the given order. Edits that aren't in the file are skipped.
 * Returns undefined if somebody else's changes would be overwritten.
 */
export function rebuildFile(
  onDisk: string | null,
  edits: readonly DecidedEdit[],
): { text: string | null } | undefined {
  let text = onDisk;
  let isFound = false;
  for (const edit of edits) {
    const parts = findPartsIn(edit.diff, text);
    if (parts) {
      text = textOf(edit, parts);
      isFound = true;
    } else if (isFound) return undefined;
  }
  if (isFound) return { text };
  return edits.length === 1 ? besideOthersChanges(onDisk, edits[0]) : undefined;
}
