import type { FileTreeNode } from "../../../contract";

export type SortKey = "name" | "tokens";
export type SortDirection = "asc" | "desc";

const { compare } = new Intl.Collator(undefined, { numeric: true });

/** Sorts paths as the tree shows them: by name, and in each folder its subfolders first. */
export function comparePaths(a: string, b: string): number {
  const [one, other] = [a, b].map((path) => path.split(/[\\/]/));
  const fork = one.findIndex((name, depth) => name !== other[depth]);
  if (fork < 0) return 0;
  const isFile = (names: string[]) => Number(fork >= names.length - 1);
  return isFile(one) - isFile(other) || compare(one[fork], other[fork] ?? "");
}

type Lists = WeakMap<FileTreeNode[], FileTreeNode[]>;
/**
 * Lists that are already sorted by name. A changed tree shares most of them with the previous one, so they needn't be
 * sorted again.
 */
const orderedByName: Record<SortDirection, Lists> = { asc: new WeakMap(), desc: new WeakMap() };

/**
 * Returns a sorted copy: folders first and by name, files by name or token count. A folder's contents are sorted only
 * when they are read, so that large projects stay fast.
 */
export function sortDirectoryTree(
  tree: FileTreeNode[] | null | undefined,
  sortBy: SortKey,
  direction: SortDirection,
  tokenCount: (path: string) => number,
): FileTreeNode[] {
  const sign = direction === "asc" ? 1 : -1;
  const byName = (a: FileTreeNode, b: FileTreeNode) => sign * compare(a.name ?? "", b.name ?? "");
  const countOf = (node: FileTreeNode) => tokenCount(node.path) || node.token_count || 0;
  const ordered: Lists = sortBy === "name" ? orderedByName[direction] : new WeakMap();

  const sort = (entries: FileTreeNode[]): FileTreeNode[] => {
    const known = ordered.get(entries);
    if (known) return known;
    const folders: FileTreeNode[] = [];
    const files: FileTreeNode[] = [];
    for (const entry of entries) {
      if (entry?.is_directory) folders.push(withSortedChildren(entry));
      else if (entry) files.push(entry);
    }
    folders.sort(byName);
    if (sortBy === "name") files.sort(byName);
    else {
      const counts = new Map(files.map((file) => [file, countOf(file)]));
      files.sort((a, b) => sign * ((counts.get(a) ?? 0) - (counts.get(b) ?? 0)) || byName(a, b));
    }
    const sorted = folders.concat(files);
    ordered.set(entries, sorted);
    return sorted;
  };
  const withSortedChildren = (folder: FileTreeNode): FileTreeNode => {
    const { children = [], ...rest } = folder;
    return {
      ...rest,
      get children() {
        return sort(children);
      },
    };
  };
  return sort(tree ?? []);
}
