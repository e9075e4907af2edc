/*
 * Lists the found files and lines in a virtualized scroller, below a checkbox that selects all the
 * files at once. The groups and the set of unfolded files are flattened into rows of three kinds,
 * and only the rows near the visible part are rendered. The cursor belongs to the search panel,
 * and this list just scrolls to it and marks its row.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { useEffect, useMemo, useRef, useState } from "react";
import { useTabStore } from "../../chat";
import { useCurrentProjectPath } from "../../core";
import { useFileBrowserStore } from "../../files";
import { useTranslation } from "../../i18n";
import { FileResultRow } from "./FileResultRow";
import styles from "./FileSearch.module.css";
import type { SearchResultGroup } from "./groupHits";
import { LineResultRow } from "./LineResultRow";
import { ResultCheckbox } from "./ResultCheckbox";
import { listResultRows } from "./resultRows";
import type { SearchRequest } from "./runSearch";
import { searchPattern } from "./searchPattern";

/**
 * No row is measured, so these have to agree with the heights in the style sheet. A file row with
 * two line rows below it gives the tops 0, 24 and 44 and a total of 64.
 */
const ROW_PX = { file: 24, line: 20, more: 20 };

interface FileSearchResultsProps {
  groups: readonly SearchResultGroup[];
  /** the request that led to these results */
  request: SearchRequest;
  /** the file that was reached with the arrow keys */
  cursorPath: string | undefined;
}

export function FileSearchResults({ groups, request, cursorPath }: FileSearchResultsProps) {
  const { t } = useTranslation();
  const scroller = useRef<HTMLDivElement>(null);
  const projectPath = useCurrentProjectPath() ?? "";
  // Undefined if the active tab has no file, and then no row is marked as open.
  const openPath = useOpenFilePath();
  const selectedPaths = useFileBrowserStore((files) => files.selectedPaths);
  // Paths of the files whose "more" button was clicked. They are kept by path and not by index,
  // because a repeated search may reorder the rows.
  const [unfolded, setUnfolded] = useState<ReadonlySet<string>>(new Set());
  const { term, mode, isRegex, isCaseSensitive } = request;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new search starts folded, but the same search runs again whenever a file changes
  useEffect(() => setUnfolded(new Set()), [term, mode, isRegex, isCaseSensitive]);

  const rows = useMemo(() => listResultRows(groups, unfolded), [groups, unfolded]);
  const pattern = useMemo(() => searchPattern(request.term, request), [request]);
  const paths = useMemo(() => groups.map(({ filePath }) => filePath), [groups]);
  // Counts only the found files, so selected files outside of the results don't matter. With one
  // of three selected, the checkbox shows "some".
  const selectedCount = paths.filter((path) => selectedPaths.has(path)).length;

  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: (index) => ROW_PX[rows[index].kind],
    // Keys belong to the rows themselves, so a row keeps its identity when unfolding a file above
    // it shifts its index.
    getItemKey: (index) => rows[index].key,
    overscan: 20,
  });
  // Finds the cursor's row by comparing keys with the path, so a file row's key has to be its file
  // path. Without a cursor nothing matches and the list stays where it is. The effect also runs
  // when the rows change, which brings the cursor back into view after it has been moved by new
  // rows.
  useEffect(() => {
    const index = rows.findIndex(({ key }) => key === cursorPath);
    if (index >= 0) virtualizer.scrollToIndex(index);
  }, [cursorPath, rows, virtualizer]);

  const fold = (path: string) => {
    const next = new Set(unfolded);
    // Set.delete returns false if the path wasn't there, and then it is added, so the same call
    // folds and unfolds. The copy is needed because React ignores a state that is the same object.
    if (!next.delete(path)) next.add(path);
    setUnfolded(next);
  };

  // The inner element is as high as all rows together, which gives the scrollbar its range, and
  // each rendered row is placed at its own start.
  return (
    <>
      <ResultCheckbox
        paths={paths}
        state={selectedCount === 0 ? "none" : selectedCount === paths.length ? "all" : "some"}
      >
        {t("fileBrowser:search.selectAllMatchedFiles")}
      </ResultCheckbox>
      <div ref={scroller} className={styles.results}>
        <div className={styles.rows} style={{ height: virtualizer.getTotalSize() }}>
          {virtualizer.getVirtualItems().map(({ index, start }) => {
            const row = rows[index];
            return (
              <div key={row.key} className={styles.place} style={{ top: start }}>
                {row.kind === "file" && (
                  <FileResultRow
                    group={row.group}
                    projectPath={projectPath}
                    pattern={pattern}
                    isSelected={selectedPaths.has(row.group.filePath)}
                    isOpen={row.group.filePath === openPath}
                    hasCursor={row.group.filePath === cursorPath}
                  />
                )}
                {row.kind === "line" && <LineResultRow filePath={row.filePath} occurrence={row.occurrence} />}
                {row.kind === "more" && (
                  <button type="button" className={styles.more} onClick={() => fold(row.filePath)}>
                    {row.count} {t("fileBrowser:search.moreMatches", { count: row.count })}
                  </button>
                )}
              </div>
            );
          })}
        </div>
      </div>
    </>
  );
}

/**
 * Selects just the path, so changes to other data of the tabs don't render the list again.
 */
const useOpenFilePath = (): string | undefined =>
  useTabStore(({ tabs, activeTabId }) => tabs.find(({ id }) => id === activeTabId)?.filePath);
