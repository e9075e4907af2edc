import type { FileTreeNode } from "../../../contract";
import { isFromTreeText } from "../../../contract/treeText";

/** Deeper levels are removed, so that recursive functions can't overflow the stack. */
const DEEPEST_LEVEL = 100;

/** Lists that have already been checked. After a small change, most of them are reused without another check. */
const sanitized = new WeakSet<object>();
const isSound = (entries: object) => sanitized.has(entries) || isFromTreeText(entries);

/** Returns a copy that is safe to walk: only valid entries, each of them once, and limited in depth. */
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
      // Entries without contents, which are mostly files, are kept as they are.
      if (hasList && entry.children.length === 0) kept.push(entry);
      else kept.push({ ...entry, children: descends ? copy(entry.children, level + 1) : [] });
    }
    return kept;
  };
  if (tree === null || tree === undefined) return [];
  return copy(Array.isArray(tree) ? tree : [tree], 0);
}
