/*
 * Flattens the expanded folders into a list of rows and creates only those in or near the visible
 * part, each placed by its offset. The tree element keeps the keyboard focus and names one row as
 * active, so rows can come and go during scrolling without taking the focus along. Keys and clicks
 * both set the active path, and the row's index is derived from it on each render. A listener on
 * the window covers F2 while the focus is elsewhere.
 */
import { useVirtualizer } from "@tanstack/react-virtual";
import { type KeyboardEvent, type RefObject, useEffect, useId, useMemo, useRef, useState } from "react";
import type { FileTreeNode } from "../../../contract";
import { presentPath, useFileBrowserStore } from "../../files";
import { useWindowEvent } from "../../kit";
import styles from "./FileTree.module.css";
import { FileTreeRow } from "./FileTreeRow";
import { InlineCreateRow } from "./InlineCreateRow";
import { pressTreeKey } from "./pressTreeKey";
import { listTreeRows, type TreeRow } from "./treeRows";

/**
 * Rows aren't measured after rendering, so the layout relies on this height: the row with index 10
 * starts at 240 pixels. The rendered height has to agree with it.
 */
const ROW_PX = 24;

interface FileTreeProps {
  root: FileTreeNode;
  /** files can be selected for the model, and show their token counts */
  isManual: boolean;
}

/** Lets F2 rename the file that was clicked last, even if its editor has taken the focus since. */
function useRenameAfterPress(tree: RefObject<HTMLElement | null>, row: TreeRow | undefined): void {
  const pressed = useRef<TreeRow>(undefined);
  const isPressedLast = useRef(false);
  // Updated on each render, so that the listeners, which are registered only once, see the current
  // row.
  pressed.current = row;
  useEffect(() => {
    const watch = new AbortController();
    // In the capture phase the window gets the events before a focused editor can handle or stop
    // them. Aborting the signal removes both listeners.
    const options = { capture: true, signal: watch.signal };
    const notePress = ({ target }: Event) => {
      isPressedLast.current = tree.current?.contains(target as Node) ?? false;
    };
    const pressKey = (event: globalThis.KeyboardEvent) => {
      const isMeant = isPressedLast.current && event.key === "F2";
      // The press counts for one key only. Click, F2 starts a rename; click, a letter, F2 doesn't,
      // as the user has begun to work in the editor.
      isPressedLast.current = false;
      // A row for a new entry has no node to rename, and depth 0 is the project's root.
      if (!isMeant || pressed.current?.kind !== "entry" || pressed.current.depth === 0) return;
      event.preventDefault();
      event.stopPropagation();
      useFileBrowserStore.getState().setEditingNode(pressed.current.node);
    };
    window.addEventListener("pointerdown", notePress, options);
    window.addEventListener("keydown", pressKey, options);
    return () => watch.abort();
  }, [tree]);
}

/** The rows of the expanded folders. Only visible rows are created, so that large projects stay fast. */
export function FileTree({ root, isManual }: FileTreeProps) {
  const treeId = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const expandedFolders = useFileBrowserStore((files) => files.expandedFolders);
  const pendingCreate = useFileBrowserStore((files) => files.pendingCreate);
  const rows = useMemo(
    () => listTreeRows(root, expandedFolders, pendingCreate),
    [root, expandedFolders, pendingCreate],
  );
  /** the row on which the keys act */
  const [activePath, setActivePath] = useState<string | null>(null);
  // A row's key is its path, so without this a renamed entry would no longer be the active row.
  useWindowEvent("file-renamed", (renames) => setActivePath((now) => now && presentPath(now, renames)));
  // This is -1 if no row is active, or if the active row is hidden in a collapsed folder. The path
  // is kept, so that the row is active again once it reappears.
  const activeIndex = rows.findIndex(({ key }) => key === activePath);
  const rowId = (key: string) => `${treeId}-${key}`;

  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_PX,
    // Ties an item to its path instead of its index, which shifts when a folder above is expanded.
    getItemKey: (index) => rows[index].key,
    overscan: 20,
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: the tree doesn't scroll when its rows change
  useEffect(() => {
    if (activeIndex >= 0) virtualizer.scrollToIndex(activeIndex);
  }, [activePath]);

  useRenameAfterPress(scroller, rows[activeIndex]);

  const press = (event: KeyboardEvent) => {
    // Keys pressed in a name field bubble up to here. Only those pressed on the tree itself may
    // move the active row.
    if (event.target !== event.currentTarget) return;
    const reached = pressTreeKey(event, rows, activeIndex, isManual);
    // Null means that the key isn't one for the tree, so the browser still handles it.
    if (reached === null) return;
    event.preventDefault();
    setActivePath(rows[reached]?.key ?? null);
  };

  return (
    <div
      ref={scroller}
      role="tree"
      aria-label={root.name}
      aria-activedescendant={activeIndex < 0 ? undefined : rowId(rows[activeIndex].key)}
      tabIndex={0}
      className={styles.tree}
      data-manual={isManual || undefined}
      onKeyDown={press}
      onFocus={(event) => {
        // A rename returns the focus before the renamed row exists. No other row may become active then.
        const arrives = event.relatedTarget !== null || activePath === null;
        // A click activates its own row. Scrolling would move that row away from the pointer.
        const isPressed = event.currentTarget.matches(":active");
        // Arriving with Tab while no row is active makes the root active, so that the keys have a
        // row to start from.
        if (event.target === event.currentTarget && activeIndex < 0 && arrives && !isPressed)
          setActivePath(root.path);
      }}
      onClick={() => !isManual && useFileBrowserStore.getState().clearSelectionAndPersist()}
    >
      <div className={styles.rows} style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => {
          const row = rows[index];
          return (
            <div key={row.key} className={styles.place} style={{ top: start }}>
              {row.kind === "create" ? (
                <InlineCreateRow
                  {...row.create}
                  depth={row.depth}
                  isManual={isManual}
                  onCreated={setActivePath}
                />
              ) : (
                <FileTreeRow
                  id={rowId(row.key)}
                  node={row.node}
                  depth={row.depth}
                  isManual={isManual}
                  isActive={index === activeIndex}
                  onActivate={setActivePath}
                />
              )}
            </div>
          );
        })}
      </div>
    </div>
  );
}
