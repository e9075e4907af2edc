/*
 * Resolves paths by walking the tree one name at a time from the project's root. Each list of
 * entries gets a map by name on its first visit, which is then reused, so a lookup doesn't notice
 * later changes inside a list it has indexed.
 */
import type { FileTreeNode } from "../../../contract";
import { platform, toRelativePath } from "../../files";

const ignoresCase = platform === "win32" || platform === "darwin";
const form = (name: string) => (ignoresCase ? name.toLowerCase() : name);

/** Finds entries of the tree by their paths. A folder is only indexed when a path leads through it. */
export function createTreeLookup(
  tree: FileTreeNode[],
  projectPath: string,
): (path: string) => FileTreeNode | undefined {
  const byName = new Map<FileTreeNode[], Map<string, FileTreeNode>>();
  const entryOf = (entries: FileTreeNode[], name: string) => {
    // If two names have the same form, the later entry wins.
    const names = byName.get(entries) ?? new Map(entries.map((entry) => [form(entry.name), entry]));
    byName.set(entries, names);
    return names.get(form(name));
  };
  return (path) => {
    let entries = tree;
    let found: FileTreeNode | undefined;
    for (const name of toRelativePath(path, projectPath, "/").split(/\/+/)) {
      found = entryOf(entries, name);
      if (!found) return undefined;
      entries = found.children;
    }
    return found;
  };
}
