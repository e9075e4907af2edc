import { useMemo } from "react";
import type { DiffPart } from "../../../contract/diffParts";
import { diffTexts, linesOf } from "../../../contract/diffTexts";
import { LongText, showHidden } from "../../kit";
import { DiffView } from "./DiffView";
import styles from "./DiffView.module.css";

export interface ProposedChangeProps {
  path: string;
  /** the number of the first line in both texts, counted from 1 */
  line: number;
  before: string;
  after: string;
}

/** Longer changes are drawn as plain text, since so many separate lines would block the window. */
const MOST_LINES = 300;
const CONTEXT_LINES = 3;

/** Shows what an edit would do to a file, including changes of white space. */
export function ProposedChange({ path, line, before, after }: ProposedChangeProps) {
  const parts = useMemo(() => diffTexts(showHidden(before), showHidden(after)), [before, after]);
  const hunks = useMemo(() => [{ oldStart: line, newStart: line, parts }], [line, parts]);
  const isLong = parts.reduce((sum, { count = 0 }) => sum + count, 0) > MOST_LINES;
  return isLong ? parts.map(drawPlain) : <DiffView name={path} hunks={hunks} wordWrap />;
}

function drawPlain({ value, added, removed }: DiffPart, place: number) {
  const lines = linesOf(value);
  const isFolded = !added && !removed && lines.length > 2 * CONTEXT_LINES;
  const text = isFolded
    ? [...lines.slice(0, CONTEXT_LINES), "⋯\n", ...lines.slice(-CONTEXT_LINES)].join("")
    : value;
  return (
    <pre key={place} className={`${styles.plain} ${added ? styles.added : removed ? styles.removed : ""}`}>
      <LongText>{text}</LongText>
    </pre>
  );
}
