import { useCallback, useLayoutEffect, useMemo, useRef } from "react";
import type { AcceptedMap, DiffPart } from "../../../contract/diffParts";
import { DiffExplanationTooltip } from "./DiffExplanationTooltip";
import styles from "./SideBySideDiff.module.css";
import { SideBySideDiffRow } from "./SideBySideDiffRow";
import { buildSideBySideRows } from "./sideBySideRows";
import type { ChangeExplanations } from "./useChangeExplanations";
import { useExplanationTimers } from "./useExplanationTimers";

export interface SideBySideDiffProps extends ChangeExplanations {
  parts: readonly DiffPart[];
  acceptedMapping: AcceptedMap;
  /** receives the changes' elements by index, again whenever their heights may have changed */
  setDiffRowRefs(rows: (HTMLElement | undefined)[]): void;
  onSetDecision(changeIndex: number, accepted: boolean): void;
  onUnsetDecision(changeIndex: number): void;
  /** index of the change that keyboard shortcuts act on */
  selectedRow: number;
  /** the file's extension with its dot */
  extension: string;
  /** called once, when all sides are coloured */
  onAllSyntaxReady?(): void;
}

/** A file's changes in two columns, each with the controls to decide on it. */
export function SideBySideDiff(props: SideBySideDiffProps) {
  const { parts, acceptedMapping, extension } = props;
  const { rows, leftDigits, rightDigits } = useMemo(
    () => buildSideBySideRows(parts, acceptedMapping),
    [parts, acceptedMapping],
  );
  const isSame = rows.every(({ state }) => state === "no_change");

  const elements = useRef<(HTMLElement | undefined)[]>([]);
  const reports = useRef(0);
  const latest = useRef(props);
  latest.current = props;
  const sideCount = rows.reduce(
    (count, { leftData, rightData }) => count + Number(leftData !== null) + Number(rightData !== null),
    0,
  );
  const expected = useRef(sideCount);
  expected.current = sideCount;

  // biome-ignore lint/correctness/useExhaustiveDependencies: new rows are new elements
  useLayoutEffect(() => latest.current.setDiffRowRefs([...elements.current]), [rows]);
  const onHighlighted = useCallback(() => {
    latest.current.setDiffRowRefs([...elements.current]);
    reports.current++;
    if (reports.current === expected.current) latest.current.onAllSyntaxReady?.();
  }, []);
  const onSetDecision = useCallback(
    (index: number, accepted: boolean) => latest.current.onSetDecision(index, accepted),
    [],
  );
  const onUnsetDecision = useCallback((index: number) => latest.current.onUnsetDecision(index), []);
  const explanations = useExplanationTimers(props);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: selecting text only shows an explanation
    <div className={styles.diff} onMouseUp={isSame ? undefined : explanations.onSelectionEnd}>
      {rows.map((row, place) => (
        <SideBySideDiffRow
          // biome-ignore lint/suspicious/noArrayIndexKey: rows have no other key
          key={place}
          ref={(element) => {
            if (row.index !== undefined) elements.current[row.index] = element ?? undefined;
          }}
          row={row}
          leftDigits={leftDigits}
          rightDigits={rightDigits}
          extension={extension}
          isSelected={row.index === props.selectedRow}
          onSetDecision={onSetDecision}
          onUnsetDecision={onUnsetDecision}
          onHighlighted={onHighlighted}
          onHover={explanations.onHover}
          onLeave={explanations.onLeave}
        />
      ))}
      <DiffExplanationTooltip
        isVisible={props.explanationState.diffIndex !== null}
        explanation={props.explanationState.explanation}
        cursorPosition={explanations.pointer}
      />
    </div>
  );
}
