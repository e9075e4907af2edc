import type { FileTreeNode } from "../../../contract";
import { isSameProjectPath, useChatStore } from "../../chat";
import { useFileBrowserStore } from "../../files";
import type { InlineFileReference } from "./inlineFileReference";

/** The files of a project, by path and by name. */
interface ProjectFileIndex {
  /** under the absolute path and the one within the project */
  byPath: ReadonlyMap<string, FileTreeNode>;
  /** null for a name that several files have */
  byBasename: ReadonlyMap<string, FileTreeNode | null>;
}

const NO_FILES: ProjectFileIndex = { byPath: new Map(), byBasename: new Map() };
const normalize = (path: string) => path.replaceAll("\\", "/");

function buildProjectFileIndex(tree: readonly FileTreeNode[], root: string): ProjectFileIndex {
  const byPath = new Map<string, FileTreeNode>();
  const byBasename = new Map<string, FileTreeNode | null>();
  const below = `${normalize(root).replace(/\/+$/, "")}/`;
  const waiting = [...tree];
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    if (node.is_directory) {
      for (const child of node.children) waiting.push(child);
      continue;
    }
    const path = normalize(node.path);
    byPath.set(path, node);
    if (path.startsWith(below)) byPath.set(path.slice(below.length), node);
    byBasename.set(node.name, byBasename.has(node.name) ? null : node);
  }
  return { byPath, byBasename };
}

let latest: { tree: readonly FileTreeNode[]; root: string; index: ProjectFileIndex } | undefined;

/** All views of one tree share its index, which is made when a reply first names a file. */
function indexOf(tree: readonly FileTreeNode[], root: string): ProjectFileIndex {
  if (latest?.tree !== tree || latest.root !== root)
    latest = { tree, root, index: buildProjectFileIndex(tree, root) };
  return latest.index;
}

function findFile({ byPath, byBasename }: ProjectFileIndex, path: string): FileTreeNode | null {
  if (!path.includes("/")) return byBasename.get(path) ?? null;
  return (
    byPath.get(path) ?? byPath.get(path.replace(/^\.\//, "")) ?? byPath.get(path.replace(/^\/+/, "")) ?? null
  );
}

/** The file of the open project that a reference means, if the chat belongs to that project. */
export function useProjectFile(chatId: string | null, reference: InlineFileReference | null): string | null {
  const root = useChatStore(({ currentPath, _projectBySession }) =>
    currentPath && isSameProjectPath(_projectBySession.get(chatId ?? ""), currentPath) ? currentPath : null,
  );
  return useFileBrowserStore(({ directoryTree }) => {
    const index = reference && root ? indexOf(directoryTree, root) : NO_FILES;
    return findFile(index, reference?.normalizedPath ?? "")?.path ?? null;
  });
}
