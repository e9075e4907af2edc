import type { FileTreeNode } from "../../../contract";

/** Pure functions for selecting files as context: a set of paths, and the check marks that result from it. */

export type SelectionState = "selected" | "intermediate" | "none";

export interface SelectionMarks {
  selectionStates: Map<string, SelectionState>;
  rootSelectionState: SelectionState;
}

function computeSelectionStateFromChildren(states: SelectionState[]): SelectionState {
  if (states.every((state) => state === "selected")) return "selected";
  return states.every((state) => state === "none") ? "none" : "intermediate";
}

/** Records the state of an entry and everything below it. */
function propagateFileSelectionsUp(
  node: FileTreeNode,
  selected: ReadonlySet<string>,
  marks: Map<string, SelectionState>,
): SelectionState {
  const state = node.children?.length
    ? computeSelectionStateFromChildren(
        node.children.map((child) => propagateFileSelectionsUp(child, selected, marks)),
      )
    : selected.has(node.path)
      ? "selected"
      : "none";
  marks.set(node.path, state);
  return state;
}

/** Modifies the given set. */
function propagateDirectorySelectionsDown(node: FileTreeNode, selected: Set<string>, select: boolean): void {
  if (select) selected.add(node.path);
  else selected.delete(node.path);
  for (const child of node.children ?? []) propagateDirectorySelectionsDown(child, selected, select);
}

export function computeSelectionStates(tree: FileTreeNode[], selected: ReadonlySet<string>): SelectionMarks {
  const selectionStates = new Map<string, SelectionState>();
  const rootSelectionState = computeSelectionStateFromChildren(
    tree.map((node) => propagateFileSelectionsUp(node, selected, selectionStates)),
  );
  return { selectionStates, rootSelectionState };
}

/** Removes the paths if all of them are selected, else adds them. */
export function toggleMultipleFileSelection(paths: string[], selected: ReadonlySet<string>): Set<string> {
  const next = new Set(selected);
  const allSelected = paths.length > 0 && paths.every((path) => selected.has(path));
  for (const path of paths) {
    if (allSelected) next.delete(path);
    else next.add(path);
  }
  return next;
}

export function toggleDirectorySelection(
  _path: string,
  node: FileTreeNode | null | undefined,
  selected: ReadonlySet<string>,
  currentState: SelectionState | undefined,
): Set<string> {
  return toggleAll(node ? [node] : [], selected, currentState);
}

export const toggleRootSelection = (
  tree: FileTreeNode[],
  selected: ReadonlySet<string>,
  rootState: SelectionState,
): Set<string> => toggleAll(tree, selected, rootState);

function toggleAll(
  nodes: FileTreeNode[],
  selected: ReadonlySet<string>,
  state: SelectionState | undefined,
): Set<string> {
  const next = new Set(selected);
  for (const node of nodes) propagateDirectorySelectionsDown(node, next, state !== "selected");
  return next;
}
