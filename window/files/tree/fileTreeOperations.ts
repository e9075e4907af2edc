import type { FileChange, FileTreeNode } from "../../../contract";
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

/** What happens to one entry: first it's removed, then it's added, and then the entries below it change. */
interface Step {
  isRemoved: boolean;
  /** whether the added entry is a folder; undefined if it isn't added */
  isFolder?: boolean;
  below: Map<string, Step>;
}

const newStep = (): Step => ({ isRemoved: false, below: new Map() });

/**
 * Applies changes on disk, in their order. Missing folders above an added entry are added too. Each folder is copied
 * only once, because thousands of files can change in the same folder.
 */
export function changeTree(
  tree: FileTreeNode[],
  projectPath: string,
  changes: readonly FileChange[],
): FileTreeNode[] {
  const root = newStep();
  for (const { type, path } of changes) {
    let step = root;
    for (const name of toRelativePath(path, projectPath, pathSep).split(pathSep).filter(Boolean)) {
      const next = step.below.get(name) ?? newStep();
      step.below.set(name, next);
      step = next;
    }
    if (type === "delete") Object.assign(step, { isRemoved: true, isFolder: undefined, below: new Map() });
    else if (type !== "change") step.isFolder = type === "addDir";
  }
  return changeEntries(tree, projectPath, root.below);
}

function changeEntries(
  entries: FileTreeNode[],
  folder: string,
  steps: ReadonlyMap<string, Step>,
): FileTreeNode[] {
  const left = new Map(steps);
  const changed = entries.flatMap((entry) => {
    const step = left.get(entry.name);
    left.delete(entry.name);
    return step ? changeEntry(step, entry.name, entry.path, entry) : entry;
  });
  for (const [name, step] of left) changed.push(...changeEntry(step, name, folder + pathSep + name));
  return changed;
}

/** Returns the entry as it is after the step, or nothing if it's gone. */
function changeEntry(step: Step, name: string, path: string, found?: FileTreeNode): FileTreeNode[] {
  const before = step.isRemoved ? undefined : found;
  const is_directory = step.isFolder ?? before?.is_directory ?? true;
  const children = is_directory ? changeEntries(before?.children ?? [], path, step.below) : [];
  const isThere = before || step.isFolder !== undefined || children.length > 0;
  return isThere ? [{ name, path, ...before, is_directory, children }] : [];
}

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
