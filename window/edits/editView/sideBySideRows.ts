import { type AcceptedMap, type DiffPart, diffSteps } from "../../../contract/diffParts";
import { splitLines } from "../codeView/splitLines";

/** One row of a side-by-side diff: a change, or the unchanged lines between two changes. */
export interface SideBySideRowData {
  state: "no_change" | "addition" | "removal" | "modification";
  /** index of the change; undefined for unchanged lines */
  index?: number;
  /** null while undecided */
  acceptance?: boolean | null;
  /** text without the undecided changes; null for an empty side */
  leftData: string | null;
  /** text with the undecided changes; null for an empty side */
  rightData: string | null;
  /** counted from 1; -1 for an empty side */
  leftLineStart: number;
  rightLineStart: number;
}

export interface SideBySideRows {
  rows: SideBySideRowData[];
  /** width of the line numbers */
  leftDigits: number;
  rightDigits: number;
}

/** Both columns show the file with the decisions applied. Undecided changes are only in the right column. */
export function buildSideBySideRows(parts: readonly DiffPart[], decisions: AcceptedMap): SideBySideRows {
  let [left, right] = [1, 1];
  const isUntouched = !Object.values(decisions).includes(true);
  const rows = diffSteps(parts).map((step): SideBySideRowData => {
    const [leftData, rightData] = sidesOf(step, decisions, isUntouched);
    const row = {
      ...describe(step, decisions),
      leftData,
      rightData,
      leftLineStart: leftData === null ? -1 : left,
      rightLineStart: rightData === null ? -1 : right,
    };
    left += lineCount(step, leftData);
    right += lineCount(step, rightData);
    return row;
  });
  return { rows, leftDigits: String(left).length, rightDigits: String(right).length };
}

type Step = ReturnType<typeof diffSteps>[number];

/** Shown in place of omitted lines that can't be read from the file because it was changed. */
const LEFT_OUT = "⋯\n";

function lineCount(step: Step, data: string | null): number {
  if (step.kind === "unchanged" && step.part.omitted) return step.part.count ?? 0;
  return data === null ? 0 : splitLines(data).length;
}

/** Until a change is accepted, unchanged lines on the left keep the old text's white space. */
function sidesOf(step: Step, decisions: AcceptedMap, isUntouched: boolean): [string | null, string | null] {
  if (step.kind === "unchanged") {
    const { omitted, value: ownValue } = step.part;
    const value = omitted ? LEFT_OUT : ownValue;
    const { oldValue = value } = step.part;
    return [isUntouched ? oldValue : value, value];
  }
  const removed = step.removed?.value ?? null;
  const added = step.added?.value ?? null;
  const decision = decisions[step.index];
  return [decision ? added : removed, decision === false ? removed : added];
}

function describe(
  step: Step,
  decisions: AcceptedMap,
): Pick<SideBySideRowData, "state" | "index" | "acceptance"> {
  if (step.kind === "unchanged") return { state: "no_change" };
  const { index, removed, added } = step;
  const state = removed ? (added ? "modification" : "removal") : "addition";
  return { state, index, acceptance: decisions[index] ?? null };
}
