import { useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, type ReactNode, useId, useMemo, useRef, useState } from "react";
import type { ModelPreset } from "../../../contract";
import { useTranslation } from "../../i18n";
import { SearchIcon } from "../../kit";
import { CapabilityIcons } from "./CapabilityIcons";
import styles from "./ModelList.module.css";
import { isSelected, type ModelRow } from "./modelRows";

interface ModelListProps {
  /** the rows for a query, all of them for an empty one; the same function while nothing else changes them */
  rowsFor: (query: string) => ModelRow[];
  selected: ModelPreset | null | undefined;
  /** stands above the list while nothing is searched */
  notice?: ReactNode;
  onPick: (row: ModelRow) => void;
}

const ROW_HEIGHT = 30;
const PADDING = 4;

/** A search field over rows that the arrow keys go through. Only the rows in view are drawn. */
export function ModelList({ rowsFor, selected, notice, onPick }: ModelListProps) {
  const { t } = useTranslation();
  const listId = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const [query, setQuery] = useState("");
  const [highlighted, setHighlighted] = useState(-1);
  const rows = useMemo(() => rowsFor(query), [rowsFor, query]);
  const virtual = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 8,
  });
  const rowId = (index: number) => `${listId}-${index}`;

  const move = (step: 1 | -1) => {
    let index = highlighted + step;
    while (rows[index]?.kind === "title") index += step;
    if (index >= rows.length) return;
    setHighlighted(Math.max(index, -1));
    // The title above the first row comes into view with it.
    virtual.scrollToIndex(index <= 1 ? 0 : index);
  };
  const handleKeys = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "ArrowDown") move(1);
    else if (event.key === "ArrowUp") move(-1);
    else if (event.key === "Enter" && rows[highlighted]) onPick(rows[highlighted]);
    else return;
    event.preventDefault();
  };

  return (
    <>
      <div className={styles.search}>
        <SearchIcon size={14} />
        <input
          // biome-ignore lint/a11y/noAutofocus: the list was opened to choose from it
          autoFocus
          role="combobox"
          aria-expanded="true"
          aria-controls={listId}
          aria-activedescendant={highlighted < 0 ? undefined : rowId(highlighted)}
          aria-label={t("chat:modelSelector.searchPlaceholder")}
          placeholder={t("chat:modelSelector.searchPlaceholder")}
          spellCheck={false}
          autoComplete="off"
          className={styles.field}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value);
            setHighlighted(-1);
            virtual.scrollToOffset(0);
          }}
          onKeyDown={handleKeys}
        />
      </div>
      {query === "" && notice}
      <div
        ref={scroller}
        id={listId}
        role="listbox"
        className={styles.rows}
        // as high as the whole list, so that the search field stays where it is
        style={{ minHeight: 48, height: rowsFor("").length * ROW_HEIGHT + 2 * PADDING }}
      >
        {rows.length === 0 && (
          <div className={styles.none}>
            {t(query ? "chat:modelSelector.noModelsMatch" : "settings:models.helperModel.noProvidersReady")}
          </div>
        )}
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
            return (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the search field takes the keys for its rows
              <div
                key={row.key}
                id={rowId(index)}
                role="option"
                tabIndex={-1}
                aria-selected={isSelected(row, selected)}
                aria-disabled={row.kind === "stopped" || undefined}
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
      </div>
    </>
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
        <span className={styles.detail}>{hint}</span>
      </>
    );
  }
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
