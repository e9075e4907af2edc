import type { PaneLeaf, PaneNode, PaneSplit } from "../../../contract";
import { ROOT_PANE_ID } from "../../../contract";

export type { PaneLeaf, PaneNode, PaneSplit, SplitDirection } from "../../../contract";

export const rootLeaf = (): PaneLeaf => ({ type: "leaf", id: ROOT_PANE_ID });

let lastNumber = 0;
export const newPaneId = (): string => `pane-${Date.now()}-${++lastNumber}`;

export const listPaneLeafIds = (node: PaneNode): string[] =>
  node.type === "leaf" ? [node.id] : [...listPaneLeafIds(node.first), ...listPaneLeafIds(node.second)];

export const countPaneLeaves = (node: PaneNode): number => listPaneLeafIds(node).length;

const firstLeafId = (node: PaneNode): string => (node.type === "leaf" ? node.id : firstLeafId(node.first));

function findPaneParent(
  tree: PaneNode,
  id: string,
): { parent: PaneSplit; side: "first" | "second" } | undefined {
  if (tree.type === "leaf") return undefined;
  if (tree.first.id === id) return { parent: tree, side: "first" };
  if (tree.second.id === id) return { parent: tree, side: "second" };
  return findPaneParent(tree.first, id) ?? findPaneParent(tree.second, id);
}

/** The pane that becomes active when this node is closed. */
export function findNeighbourLeaf(tree: PaneNode, id: string): string | undefined {
  const found = findPaneParent(tree, id);
  return found && firstLeafId(siblingOf(found));
}

const siblingOf = ({ parent, side }: { parent: PaneSplit; side: "first" | "second" }): PaneNode =>
  side === "first" ? parent.second : parent.first;

/** Replaces the node with this id. Returns the same tree if there's no such node. */
export function replacePaneNode(tree: PaneNode, id: string, make: (node: PaneNode) => PaneNode): PaneNode {
  if (tree.id === id) return make(tree);
  if (tree.type === "leaf") return tree;
  const first = replacePaneNode(tree.first, id, make);
  if (first !== tree.first) return { ...tree, first };
  const second = replacePaneNode(tree.second, id, make);
  return second === tree.second ? tree : { ...tree, second };
}

/** Changes a node, and then the children of the result. */
export function mapPaneTree(tree: PaneNode, change: (node: PaneNode) => PaneNode): PaneNode {
  const node = change(tree);
  if (node.type === "leaf") return node;
  const first = mapPaneTree(node.first, change);
  const second = mapPaneTree(node.second, change);
  return first === node.first && second === node.second ? node : { ...node, first, second };
}

export interface PaneLayout {
  rootPane: PaneNode;
  /** the active pane, in which new tabs open */
  activePaneId: string;
}

/** Removes a pane, unless it's the last. Its neighbour grows, and becomes active if the removed pane was. */
export function withoutPane({ rootPane, activePaneId }: PaneLayout, paneId: string): PaneLayout {
  const found = findPaneParent(rootPane, paneId);
  if (!found) return { rootPane, activePaneId };
  const tree = replacePaneNode(rootPane, found.parent.id, () => siblingOf(found));
  const next = findNeighbourLeaf(rootPane, paneId) ?? firstLeafId(tree);
  return { rootPane: tree, activePaneId: activePaneId === paneId ? next : activePaneId };
}
