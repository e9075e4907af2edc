/*
 * Flattens the visible part of the file tree into a list of rows, depth first, so that a row's
 * index is its place on the screen. Each row carries its depth, since the nesting is lost in the
 * list.
 */
import type { FileTreeNode } from "../../../contract";
import type { PendingCreate } from "../../files";

export type TreeRow =
  | { kind: "entry"; key: string; node: FileTreeNode; depth: number }
  /** the field that names a new entry in the folder above it */
  | { kind: "create"; key: string; create: PendingCreate; depth: number };

export function listTreeRows(
  root: FileTreeNode,
  expandedFolders: ReadonlySet<string>,
  pendingCreate: PendingCreate | null,
): TreeRow[] {
  const rows: TreeRow[] = [];
  const add = (node: FileTreeNode, depth: number) => {
    rows.push({ kind: "entry", key: node.path, node, depth });
    if (!node.is_directory) return;
    // The naming field comes right below its folder and before the children. It appears even if
    // the folder isn't expanded.
    if (pendingCreate?.parentPath === node.path)
      rows.push({
        kind: "create",
        key: `new ${pendingCreate.type}`,
        create: pendingCreate,
        depth: depth + 1,
      });
    if (expandedFolders.has(node.path)) for (const child of node.children) add(child, depth + 1);
  };
  add(root, 0);
  return rows;
}
