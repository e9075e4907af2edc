import type { FileTreeNode } from "../../../contract";
import { toRelativePath } from "../paths/relativePaths";
import { pathSep } from "../service/fileSystemService";

/** Pure functions that return a changed copy of the tree. Unchanged parts are shared with the original. */

/** Whether a folder can contain a path. Most of the tree can be skipped with this. */
const mayHold = ({ path: folder, children }: FileTreeNode, path: string): boolean =>
  children?.length > 0 && path.startsWith(folder);

export function findNodeByPath(path: string, tree: FileTreeNode[]): FileTreeNode | null {
  if (!path || !Array.isArray(tree)) return null;
  for (const node of tree) {
    if (!node?.path) continue;
    if (node.path === path) return node;
    const found = mayHold(node, path) ? findNodeByPath(path, node.children) : null;
    if (found) return found;
  }
  return null;
}

/** Adds an entry and any missing folders above it. */
export function addFileToTree(
  tree: FileTreeNode[],
  projectPath: string,
  filePath: string,
  isDirectory: boolean,
): FileTreeNode[] {
  const segments = toRelativePath(filePath, projectPath, pathSep).split(pathSep).filter(Boolean);

  const insert = (entries: FileTreeNode[], folder: string, depth: number): FileTreeNode[] => {
    const name = segments[depth];
    if (name === undefined) return entries;
    const isLast = depth === segments.length - 1;
    const path = folder + pathSep + name;
    const place = entries.findIndex((entry) => entry.name === name);
    const found = entries[place] as FileTreeNode | undefined;
    const node: FileTreeNode = found
      ? { ...found, is_directory: isLast ? isDirectory : found.is_directory }
      : { name, path, children: [], is_directory: !isLast || isDirectory };
    node.children = node.is_directory ? insert(found?.children ?? [], path, depth + 1) : [];
    return found ? entries.with(place, node) : [...entries, node];
  };
  return insert(tree, projectPath, 0);
}

/** Removes an entry and everything below it. */
export function removeFileFromTree(tree: FileTreeNode[], path: string): FileTreeNode[] {
  const kept: FileTreeNode[] = [];
  let changed = false;
  for (const node of tree) {
    if (node.path === path) {
      changed = true;
      continue;
    }
    const children = mayHold(node, path) ? removeFileFromTree(node.children, path) : node.children;
    if (children !== node.children) changed = true;
    kept.push(children === node.children ? node : { ...node, children });
  }
  return changed ? kept : tree;
}

/** Paths below a removed folder stay selected. */
export function cleanupSelectedPathsAfterRemoval(
  selectedPaths: ReadonlySet<string>,
  path: string,
): Set<string> {
  const kept = new Set(selectedPaths);
  kept.delete(path);
  return kept;
}
