import type { FileTreeNode } from "../../../../contract";

/** Deeper levels are cut, so that no tree can exhaust the code that walks it. */
const DEEPEST_LEVEL = 100;

/** A copy that every walk ends on: nothing but entries, each entry once, and not too deep. */
export function sanitizeDirectoryTree(tree: unknown): FileTreeNode[] {
  const seen = new Set<object>();
  const copy = (entries: unknown[], level: number): FileTreeNode[] => {
    const kept: FileTreeNode[] = [];
    for (const entry of entries as (FileTreeNode | null)[]) {
      if (typeof entry !== "object" || entry === null || seen.has(entry)) continue;
      seen.add(entry);
      const descends = level < DEEPEST_LEVEL && Array.isArray(entry.children) && entry.children.length > 0;
      kept.push({ ...entry, children: descends ? copy(entry.children, level + 1) : [] });
    }
    return kept;
  };
  if (tree === null || tree === undefined) return [];
  return copy(Array.isArray(tree) ? tree : [tree], 0);
}
