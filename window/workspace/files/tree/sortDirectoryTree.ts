import type { FileTreeNode } from "../../../../contract";

export type SortKey = "name" | "tokens";
export type SortDirection = "asc" | "desc";

const { compare } = new Intl.Collator();

type Lists = WeakMap<FileTreeNode[], FileTreeNode[]>;
/** Lists ordered by name. A changed tree shares most lists with the one before, and they needn't be ordered again. */
const orderedByName: Record<SortDirection, Lists> = { asc: new WeakMap(), desc: new WeakMap() };

/** Orders a copy for display: folders first and by name, files by name or by their token count. */
export function sortDirectoryTree(
  tree: FileTreeNode[] | null | undefined,
  sortBy: SortKey,
  direction: SortDirection,
  tokenCount: (path: string) => number,
): FileTreeNode[] {
  const sign = direction === "asc" ? 1 : -1;
  const byName = (a: FileTreeNode, b: FileTreeNode) => sign * compare(a.name ?? "", b.name ?? "");
  const countOf = (node: FileTreeNode) => tokenCount(node.path) || node.token_count || 0;

  const known = sortBy === "name" ? orderedByName[direction] : undefined;

  const sort = (entries: FileTreeNode[]): FileTreeNode[] => {
    const ordered = known?.get(entries) ?? order(entries);
    known?.set(entries, ordered);
    return ordered;
  };
  const order = (entries: FileTreeNode[]): FileTreeNode[] => {
    const folders: FileTreeNode[] = [];
    const files: FileTreeNode[] = [];
    for (const entry of entries) {
      if (!entry) continue;
      if (entry.is_directory) folders.push({ ...entry, children: sort(entry.children ?? []) });
      else files.push(entry);
    }
    folders.sort(byName);
    if (sortBy === "name") files.sort(byName);
    else {
      const counts = new Map(files.map((file) => [file, countOf(file)]));
      files.sort((a, b) => sign * ((counts.get(a) ?? 0) - (counts.get(b) ?? 0)) || byName(a, b));
    }
    return folders.concat(files);
  };
  return sort(tree ?? []);
}
