/*
 * Lists the tables of the connected database and, below each expanded one, its columns. Both kinds
 * are flattened into one array of rows, so that a virtualizer can render just those near the
 * visible part. Which tables are expanded is local state, while the selected ones are kept in the
 * store.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { useMemo, useRef, useState } from "react";
import { useDbSettingsStore } from "../context";
import { ChevronDownIcon, ChevronRightIcon } from "../kit";
import styles from "./DbBrowser.module.css";
import { parseCreateTableColumns } from "./parseCreateTableColumns";

/**
 * In px. Rows are not measured, so the estimate and the style of each row must both use this
 * height.
 */
const ROW_HEIGHT = 24;

/**
 * Returns a copy, since React compares state by identity and would miss a change within the same
 * set. `delete` returns false for a missing name, which is then added: {a} with b gives {a, b},
 * and with b again {a}.
 */
function toggled(names: Set<string>, name: string): Set<string> {
  const next = new Set(names);
  if (!next.delete(name)) next.add(name);
  return next;
}

export function DbTableTree() {
  const { dbState, dbStructure, selectedTables, setSelectedTables } = useDbSettingsStore();
  const [expanded, setExpanded] = useState(new Set<string>());
  const list = useRef<HTMLDivElement>(null);
  // A row without `column` stands for the table itself. With tables b and a, where a is expanded
  // and has columns x and y, the rows are a, a/x, a/y, b.
  const rows = useMemo(
    () =>
      Object.keys(dbStructure)
        .sort()
        .flatMap((table): { table: string; column?: string }[] => [
          { table },
          ...(expanded.has(table) ? parseCreateTableColumns(dbStructure[table]) : []).map((column) => ({
            table,
            column,
          })),
        ]),
    [dbStructure, expanded],
  );
  // Must stay above the early return, since hooks have to run in the same order on each render.
  const inView = useVirtualizer({
    count: rows.length,
    getScrollElement: () => list.current,
    estimateSize: () => ROW_HEIGHT,
    overscan: 10,
  });
  if (dbState !== "connected" || rows.length === 0) return null;
  return (
    <div ref={list} className={styles.tree} data-testid="db-tables">
      <div style={{ position: "relative", height: inView.getTotalSize() }}>
        {inView.getVirtualItems().map(({ index, start }) => {
          const { table, column } = rows[index];
          const Chevron = expanded.has(table) ? ChevronDownIcon : ChevronRightIcon;
          // The key as JSON keeps a table's row, ["a",null], apart from its columns' rows,
          // whatever signs the names contain.
          return (
            <div
              key={JSON.stringify([table, column])}
              className={styles.row}
              style={{ top: start, height: ROW_HEIGHT }}
            >
              {column === undefined ? (
                <>
                  <button
                    type="button"
                    title={table}
                    aria-expanded={expanded.has(table)}
                    onClick={() => setExpanded(toggled(expanded, table))}
                  >
                    <Chevron size={14} />
                    <span>{table}</span>
                  </button>
                  <input
                    type="checkbox"
                    aria-label={table}
                    checked={selectedTables.has(table)}
                    onChange={() => setSelectedTables(toggled(selectedTables, table))}
                  />
                </>
              ) : (
                <span className={styles.column}>{column}</span>
              )}
            </div>
          );
        })}
      </div>
    </div>
  );
}
