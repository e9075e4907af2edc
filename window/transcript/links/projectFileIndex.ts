import { useMemo } from "react";
import { useShallow } from "zustand/react/shallow";
import type { FileTreeNode } from "../../../contract";
import { useFileBrowserStore } from "../../files";
import { useMadeFile } from "./madeFiles";
import { pathsFrom, type TextPlace, useTextPlace } from "./textPlace";

/** The files of a project, by path and by name. */
interface ProjectFileIndex {
  byPath: ReadonlyMap<string, FileTreeNode>;
  /** null for a name that several files have */
  byBasename: ReadonlyMap<string, FileTreeNode | null>;
  /** ignored folders whose files the tree doesn't hold yet */
  unread: ReadonlySet<string>;
}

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

/** All views of one tree share its index, which is made when a text first names a file. */
function indexOf(tree: readonly FileTreeNode[]): ProjectFileIndex {
  if (latest?.tree !== tree) latest = { tree, index: buildProjectFileIndex(tree) };
  return latest.index;
}

const NONE: readonly string[] = [];

/**
 * The paths that a text can mean when it names a file of the open project, the likeliest first; none when the
 * project isn't known to have such a file. Code in a sentence often names a file without its folder, which then has
 * to be the only one of that name; a link goes by the path first.
 */
export function useProjectFile(named = "", isLink = false): readonly string[] {
  const place: TextPlace = useTextPlace();
  const path = place.root ? named : "";
  const paths = useMemo(() => (path ? pathsFrom(place, path) : NONE), [place, path]);
  const inTree = useFileBrowserStore(
    useShallow(({ directoryTree }) => {
      if (!path) return NONE;
      const { byPath, byBasename, unread } = indexOf(directoryTree);
      const at = isLink || path.includes("/") ? paths.findIndex((each) => byPath.has(each)) : -1;
      const known = at < 0 ? byBasename.get(path) : byPath.get(paths[at]);
      if (!known) return NONE;
      const likelier = at < 0 ? paths : paths.slice(0, at);
      return [...likelier.filter((each) => liesIn(unread, each)), known.path];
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
