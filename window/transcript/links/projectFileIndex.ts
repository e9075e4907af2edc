import { useMemo } from "react";
import type { FileTreeNode } from "../../../contract";
import { useFileBrowserStore } from "../../files";
import type { InlineFileReference } from "./inlineFileReference";
import { pathsFrom, type TextPlace, useTextPlace } from "./textPlace";

/** The files of a project, by path and by name. */
interface ProjectFileIndex {
  byPath: ReadonlyMap<string, FileTreeNode>;
  /** null for a name that several files have */
  byBasename: ReadonlyMap<string, FileTreeNode | null>;
}

const normalize = (path: string) => path.replaceAll("\\", "/");

function buildProjectFileIndex(tree: readonly FileTreeNode[]): ProjectFileIndex {
  const byPath = new Map<string, FileTreeNode>();
  const byBasename = new Map<string, FileTreeNode | null>();
  const waiting = [...tree];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (node.is_directory) {
      for (const child of node.children) waiting.push(child);
      continue;
    }
    byPath.set(normalize(node.path), node);
    byBasename.set(node.name, byBasename.has(node.name) ? null : node);
  }
  return { byPath, byBasename };
}

let latest: { tree: readonly FileTreeNode[]; index: ProjectFileIndex } | undefined;

/** All views of one tree share its index, which is made when a text first names a file. */
function indexOf(tree: readonly FileTreeNode[]): ProjectFileIndex {
  if (latest?.tree !== tree) latest = { tree, index: buildProjectFileIndex(tree) };
  return latest.index;
}

/**
 * The file of the open project that a text names from its place. Code in a sentence often names a file without
 * its folder, which then has to be the only one of that name; a link goes by the path first.
 */
export function useProjectFile(reference: InlineFileReference | null, isLink = false): string | null {
  const place: TextPlace = useTextPlace();
  const path = place.root ? (reference?.normalizedPath ?? "") : "";
  const paths = useMemo(
    () => (path.includes("/") || isLink ? pathsFrom(place, path) : []),
    [place, path, isLink],
  );
  return useFileBrowserStore(({ directoryTree }) => {
    if (!path) return null;
    const { byPath, byBasename } = indexOf(directoryTree);
    const found = paths.find((each) => byPath.has(each));
    return byPath.get(found ?? "")?.path ?? byBasename.get(path)?.path ?? null;
  });
}
