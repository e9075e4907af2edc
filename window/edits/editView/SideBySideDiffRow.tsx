/*
 * Draws one row of the two-column diff: the left text, the controls and the right text. A click on
 * a control goes through `decide`, which starts a short flash and hands the decision up with the
 * change's index. The row stores no decision itself: the result comes back in `row.acceptance` and
 * swaps the two buttons for an undo button. Rows without an index are plain text, with no hover
 * handlers and an empty controls cell.
 */
import { memo, type Ref, useEffect, useState } from "react";
import { useTranslation } from "../../i18n";
import { CheckIcon, CloseIcon, IconButton, UndoIcon } from "../../kit";
import { CodeBlockView } from "../codeView/CodeBlockView";
import { splitLines } from "../codeView/splitLines";
import styles from "./SideBySideDiff.module.css";
import type { SideBySideRowData } from "./sideBySideRows";

interface SideBySideDiffRowProps {
  ref?: Ref<HTMLDivElement>;
  row: SideBySideRowData;
  leftDigits: number;
  rightDigits: number;
  extension: string;
  isSelected: boolean;
  onSetDecision(index: number, accept: boolean): void;
  onUnsetDecision(index: number): void;
  /** called when one side is coloured, which may have changed the row's height */
  onHighlighted(): void;
  onHover(row: SideBySideRowData, pointer: { x: number; y: number }): void;
  onLeave(): void;
}

const FLASH_MS = 200;
/**
 * A missing side counts as 0 lines. Each code block gets the count of the opposite side as its
 * placeholder count, so beside a null side the other block gets 0.
 */
const lineCount = (text: string | null) => (text === null ? 0 : splitLines(text).length);

/** A change with its two sides, and between them the controls to decide on it. */
export const SideBySideDiffRow = memo(
  ({
    ref,
    row,
    leftDigits,
    rightDigits,
    extension,
    isSelected,
    onHighlighted,
    ...props
  }: SideBySideDiffRowProps) => {
    const [flash, setFlash] = useState<"accept" | "revert">();
    // Cleanup cancels the running timer when the flash changes, so a revert shortly after an
    // accept still flashes for its own 200 ms. It also stops the timer when the row unmounts.
    useEffect(() => {
      if (!flash) return;
      const timer = setTimeout(() => setFlash(undefined), FLASH_MS);
      return () => clearTimeout(timer);
    }, [flash]);

    const { index, leftData, rightData } = row;
    const isPending = row.acceptance === null;
    // Compares with undefined because the first change has index 0, which a truthiness test would
    // treat as plain text.
    const isChange = index !== undefined;
    const decide = (accept: boolean) => {
      setFlash(accept ? "accept" : "revert");
      if (isChange) props.onSetDecision(index, accept);
    };
    // Both sides report through the same callback. The parent compares the number of reports with
    // the number of non-null sides, so the two sides of a row must not be merged into one report.
    const common = { extension, onSyntaxLoad: onHighlighted };
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: hovering only shows an explanation
      <div
        ref={ref}
        className={styles.row}
        data-state={row.state}
        data-pending={isPending || undefined}
        data-selected={isSelected || undefined}
        data-flash={flash}
        data-change-index={index}
        onMouseMove={
          isChange ? ({ clientX, clientY }) => props.onHover(row, { x: clientX, y: clientY }) : undefined
        }
        onMouseLeave={isChange ? props.onLeave : undefined}
      >
        <div className={styles.left}>
          <CodeBlockView
            {...common}
            startLineNumber={row.leftLineStart}
            numDigits={leftDigits}
            placeholderLineCount={lineCount(rightData)}
          >
            {leftData}
          </CodeBlockView>
        </div>
        <Controls row={row} decide={decide} onUnset={props.onUnsetDecision} />
        <div className={styles.right}>
          <CodeBlockView
            {...common}
            startLineNumber={row.rightLineStart}
            numDigits={rightDigits}
            placeholderLineCount={lineCount(leftData)}
          >
            {rightData}
          </CodeBlockView>
        </div>
      </div>
    );
  },
);

interface ControlsProps {
  row: SideBySideRowData;
  decide(accept: boolean): void;
  onUnset(index: number): void;
}

function Controls({ row: { index, acceptance }, decide, onUnset }: ControlsProps) {
  const { t } = useTranslation();
  if (index === undefined) return <div className={styles.controls} />;
  // A decided change offers only undo, so going from accepted to reverted takes two steps. Undo
  // calls the parent directly and starts no flash.
  if (acceptance !== null)
    return (
      <div className={styles.controls}>
        <IconButton icon={UndoIcon} label={t("common:diff.undoDecision")} onClick={() => onUnset(index)} />
      </div>
    );
  return (
    <div className={styles.controls}>
      <IconButton
        icon={CloseIcon}
        className={styles.revert}
        label={t("common:diff.revertChange")}
        tooltip={{ keyShortcuts: ["D"] }}
        onClick={() => decide(false)}
      />
      <IconButton
        icon={CheckIcon}
        className={styles.accept}
        label={t("common:diff.acceptChange2")}
        tooltip={{ keyShortcuts: ["A"] }}
        onClick={() => decide(true)}
      />
    </div>
  );
}
