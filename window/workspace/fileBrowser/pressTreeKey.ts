/*
 * Turns a key press in the file tree into either a new active row or an action on the active
 * entry. Movement keys are settled first and work on every kind of row, while the remaining keys
 * need an entry. Actions go to the file browser store and leave the active index as it is.
 */
import type { KeyboardEvent } from "react";
import { useFileBrowserStore } from "../../files";
import { clickTreeNode } from "./clickTreeNode";
import { openTreeFile } from "./openTreeFile";
import type { TreeRow } from "./treeRows";

const PAGE_ROWS = 20;

/** Handles a key on the active row. Returns the index of the row that is active afterwards, or null for other keys. */
export function pressTreeKey(
  event: KeyboardEvent,
  rows: readonly TreeRow[],
  active: number,
  isManual: boolean,
): number | null {
  if (event.ctrlKey || event.metaKey || event.altKey) return null;
  const last = rows.length - 1;
  // Home and End are steps of the list's full length, which the clamp below cuts to size: with 30
  // rows, Home on row 7 gives 7 - 29 = -22, so 0.
  const step = { ArrowDown: 1, ArrowUp: -1, PageDown: PAGE_ROWS, PageUp: -PAGE_ROWS, Home: -last, End: last }[
    event.key
  ];
  if (step) return Math.max(0, Math.min(active + step, last));

  // The field for a new entry has no node to act on, and an index outside of the list gives
  // undefined. Both end here.
  const row = rows[active];
  if (row?.kind !== "entry") return null;
  const { node, depth } = row;
  const { expandedFolders, toggleFolder, setEditingNode, setContextMenu } = useFileBrowserStore.getState();
  const isOpen = node.is_directory && expandedFolders.has(node.path);
  if (event.key === "ArrowRight") {
    if (isOpen) return Math.min(active + 1, last);
    if (node.is_directory) toggleFolder(node.path);
  } else if (event.key === "ArrowLeft") {
    // A closed folder or a file passes the focus to its parent, the nearest row above with a
    // smaller depth. The root has none, so -1 becomes 0.
    if (!isOpen)
      return Math.max(
        0,
        rows.findLastIndex((other, index) => index < active && other.depth < depth),
      );
    toggleFolder(node.path);
  } else if (event.key === "Enter") {
    if (node.is_directory) toggleFolder(node.path);
    else void openTreeFile(node.path);
  } else if (event.key === " ") clickTreeNode(node, depth, isManual);
  else if (event.key === "F2" && depth > 0) setEditingNode(node);
  else if (event.key === "ContextMenu" || (event.key === "F10" && event.shiftKey)) {
    // The key event belongs to the element that names its active row by id, so the menu's place is
    // taken from that row, or from the element itself if the row isn't in the document.
    const id = event.currentTarget.getAttribute("aria-activedescendant");
    const { left, bottom } = (
      document.getElementById(id ?? "") ?? event.currentTarget
    ).getBoundingClientRect();
    setContextMenu({ node, position: { x: left + 40, y: bottom } });
  } else return null;
  return active;
}
