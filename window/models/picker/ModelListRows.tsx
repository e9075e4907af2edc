/*
 * Draws the visible part of the list that ModelList scrolls, and places each row by its offset in
 * a box as high as all rows together. The highlight belongs to ModelList: its search field handles
 * the arrow keys, and this code only marks the row and scrolls to it. A click hands the whole row
 * back through onPick.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { useEffect } from "react";
import type { ModelPreset } from "../../../contract";
import { useTranslation } from "../../i18n";
import { CapabilityIcons } from "./CapabilityIcons";
import styles from "./ModelList.module.css";
import { isSelected, type ModelRow, ROW_HEIGHT } from "./modelRows";

interface ModelListRowsProps {
  rows: ModelRow[];
  scroller: HTMLElement;
  selected: ModelPreset | null | undefined;
  /** -1 for none */
  highlighted: number;
  /**
   * Must give the same id that the search field names as its active descendant, or screen readers
   * lose the highlighted row.
   */
  rowId: (index: number) => string;
  onPick: (row: ModelRow) => void;
}

/** Draws only the rows in view, and scrolls to the highlighted one. */
export function ModelListRows({ rows, scroller, selected, highlighted, rowId, onPick }: ModelListRowsProps) {
  const virtual = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    // Rows are never measured, so this has to be their real height: the row with index 10 starts
    // at 10 * 30 = 300 pixels.
    estimateSize: () => ROW_HEIGHT,
    overscan: 8,
  });
  useEffect(() => {
    // For the first model, the title above it is scrolled into view too.
    virtual.scrollToIndex(highlighted <= 1 ? 0 : highlighted);
  }, [virtual, highlighted]);

  // Only some rows are in the page, so each option states its position and the total itself.
  // Titles don't count: in title, model, model, title, model, the last row has index 4 but is
  // option 3 of 3.
  const options = rows.filter(({ kind }) => kind !== "title");
  return (
    <div style={{ height: virtual.getTotalSize() }}>
      {virtual.getVirtualItems().map(({ index, start }) => {
        const row = rows[index];
        const place = { top: start, height: ROW_HEIGHT };
        if (row.kind === "title")
          return (
            <div key={row.key} role="presentation" className={styles.title} style={place}>
              {row.text}
            </div>
          );
        // Preventing the default of the mouse press keeps the focus in the search field, so the
        // arrow keys still work after a click.
        return (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the search field takes the keys for its rows
          <div
            key={row.key}
            id={rowId(index)}
            role="option"
            tabIndex={-1}
            aria-selected={isSelected(row, selected)}
            aria-setsize={options.length}
            aria-posinset={options.indexOf(row) + 1}
            aria-disabled={(row.kind === "stopped" && row.entry.isStarting) || undefined}
            data-highlighted={index === highlighted || undefined}
            className={styles.row}
            style={place}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onPick(row)}
          >
            <RowContent row={row} />
          </div>
        );
      })}
    </div>
  );
}

function RowContent({ row }: { row: Exclude<ModelRow, { kind: "title" }> }) {
  const { t } = useTranslation();
  if (row.kind === "stopped") {
    const { displayName, isStarting } = row.entry;
    const hint = t(isStarting ? "chat:modelSelector.startingEntry" : "chat:modelSelector.stoppedEntry");
    return (
      <>
        <span className={styles.name}>{displayName}</span>
        <span className={styles.detail} data-hint title={hint}>
          {hint}
        </span>
      </>
    );
  }
  // Rows below a provider's title have no detail; recent rows and search results name their
  // provider there.
  return (
    <>
      <span className={styles.name} title={row.text}>
        {row.text}
      </span>
      {row.detail && <span className={styles.detail}>{row.detail}</span>}
      <CapabilityIcons providerId={row.provider.id} model={row.model} />
    </>
  );
}
