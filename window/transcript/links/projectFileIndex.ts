import { useMemo } from "react";
import { useShallow } from "zustand/react/shallow";
import type { FileTreeNode } from "../../../contract";
import { useFileBrowserStore } from "../../files";
import { madeName, useMadeFile } from "./madeFiles";
import { pathsFrom, type TextPlace, useTextPlace } from "./textPlace";

interface ProjectFileIndex {
  byPath: ReadonlyMap<string, FileTreeNode>;
  /** null if several files have the name */
  byBasename: ReadonlyMap<string, FileTreeNode | null>;
  /** ignored folders whose files aren't in the tree yet */
  unread: ReadonlySet<string>;
}

/** macOS often stores an accented letter as two characters, so a name is tried in both forms. */
const find = <Found>(files: ReadonlyMap<string, Found>, name: string): Found | undefined =>
  files.get(name) ?? files.get(name.normalize("NFD"));

const normalize = (path: string) => path.replaceAll("\\", "/");

function buildProjectFileIndex(tree: readonly FileTreeNode[]): ProjectFileIndex {
  const byPath = new Map<string, FileTreeNode>();
  const byBasename = new Map<string, FileTreeNode | null>();
  const unread = new Set<string>();
  const waiting = [...tree];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (node.is_directory) {
      for (const child of node.children) waiting.push(child);
      if (node.isIgnored && node.children.length === 0) unread.add(normalize(node.path));
      continue;
    }
    byPath.set(normalize(node.path), node);
    byBasename.set(node.name, byBasename.has(node.name) ? null : node);
  }
  return { byPath, byBasename, unread };
}

let latest: { tree: readonly FileTreeNode[]; index: ProjectFileIndex } | undefined;

function indexOf(tree: readonly FileTreeNode[]): ProjectFileIndex {
  if (latest?.tree !== tree) latest = { tree, index: buildProjectFileIndex(tree) };
  return latest.index;
}

const NONE: readonly string[] = [];

/**
 * The possible paths of a project file that a text names, the likeliest first; empty if no such file is
 * known. A name without a folder means the only file of that name, but in a link it's first read as a path. What an agent has
 * made can have been moved since, and is then looked for by its name.
 */
export function useProjectFile(named = "", isLink = false): readonly string[] {
  const place: TextPlace = useTextPlace();
  const path = place.root ? named : "";
  const paths = useMemo(() => (path ? pathsFrom(place, path) : NONE), [place, path]);
  const inTree = useFileBrowserStore(
    useShallow(({ directoryTree }) => {
      if (!path) return NONE;
      const { byPath, byBasename, unread } = indexOf(directoryTree);
      const at = isLink || path.includes("/") ? paths.findIndex((each) => find(byPath, each)) : -1;
      const nameOfMade = madeName(path);
      const known = at < 0 ? find(byBasename, nameOfMade ?? path) : find(byPath, paths[at]);
      if (!known) return NONE;
      const likelier = at < 0 ? paths : paths.slice(0, at);
      return [...likelier.filter((each) => nameOfMade || liesIn(unread, each)), known.path];
    }),
  );
  const made = useMadeFile(place.root, inTree.length > 0 ? NONE : paths);
  return inTree.length > 0 ? inTree : made;
}

function liesIn(folders: ReadonlySet<string>, path: string): boolean {
  for (let end = path.lastIndexOf("/"); end > 0; end = path.lastIndexOf("/", end - 1))
    if (folders.has(path.slice(0, end))) return true;
  return false;
}
