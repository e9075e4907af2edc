import type { FileTreeNode } from "../../../contract";
import { isFromTreeText } from "../../../contract/treeText";

/** Deeper levels are cut, so that no tree can exhaust the code that walks it. */
const DEEPEST_LEVEL = 100;

/** Lists that came out of here. A tree that changed a little holds most of them still; they stay as they are. */
const sanitized = new WeakSet<object>();
const isSound = (entries: object) => sanitized.has(entries) || isFromTreeText(entries);

/** A copy that every walk ends on: nothing but entries, each entry once, and not too deep. */
export function sanitizeDirectoryTree(tree: unknown): FileTreeNode[] {
  const seen = new Set<object>();
  const copy = (entries: unknown[], level: number): FileTreeNode[] => {
    if (isSound(entries)) return (level > 0 ? entries : [...entries]) as FileTreeNode[];
    const kept: FileTreeNode[] = [];
    sanitized.add(kept);
    for (const entry of entries as (FileTreeNode | null)[]) {
      if (typeof entry !== "object" || entry === null || seen.has(entry)) continue;
      seen.add(entry);
      const hasList = Array.isArray(entry.children);
      const descends = hasList && entry.children.length > 0 && level < DEEPEST_LEVEL;
      // Most entries are files, which are fine as they came.
      if (hasList && entry.children.length === 0) kept.push(entry);
      else kept.push({ ...entry, children: descends ? copy(entry.children, level + 1) : [] });
    }
    return kept;
  };
  if (tree === null || tree === undefined) return [];
  return copy(Array.isArray(tree) ? tree : [tree], 0);
}
