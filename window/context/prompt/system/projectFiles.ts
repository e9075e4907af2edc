import { BENCHMARKS_FOLDER, type FileTreeNode } from "../../../../contract";
import { isSameProjectPath } from "../../../chat";
import { getPathSeparator } from "../../../core";
import { toRelativePath, useFileBrowserStore } from "../../../files";
import { inOneLine, toPromptPath } from "../attachments/promptPaths";

/** The project as prompts show it: what its ignore rules hide is left out. */

export function listProjectFilePaths(
  projectPath: string | null | undefined,
  tree: readonly FileTreeNode[],
): string[] {
  const separator = getPathSeparator();
  const filesIn = (nodes: readonly FileTreeNode[]): string[] =>
    nodes
      .filter(({ isIgnored }) => !isIgnored)
      .flatMap((node) =>
        node.is_directory
          ? filesIn(node.children ?? [])
          : toRelativePath(node.path, projectPath ?? "", separator),
      );
  // The thousands of files of benchmarks would fill every prompt, and are no part of the project.
  return filesIn(tree.filter(({ name }) => name !== BENCHMARKS_FOLDER));
}

/** The window holds only the tree of the project that it shows, and a chat may work on in another. */
export function treeOfProject(projectPath: string | null | undefined): readonly FileTreeNode[] {
  const tree = useFileBrowserStore.getState().directoryTree;
  return isSameProjectPath(tree[0]?.path.replace(/[^\\/]+[\\/]?$/, ""), projectPath) ? tree : [];
}

export const describeFileTree = (projectPath: string | null | undefined): string =>
  listProjectFilePaths(projectPath, treeOfProject(projectPath))
    .map((path) => inOneLine(toPromptPath(path)))
    .join("\n");

/** The project's folders as a drawn tree; empty when there are none. */
export const buildAsciiFolderTree = (tree: readonly FileTreeNode[]): string =>
  drawFolders(tree, "").join("\n");

function drawFolders(nodes: readonly FileTreeNode[], indent: string): string[] {
  const folders = nodes.filter(({ is_directory, isIgnored }) => is_directory && !isIgnored);
  return folders.flatMap(({ name, path, children }, index) => {
    const isLast = index === folders.length - 1;
    const shown = name || path.split(getPathSeparator()).at(-1);
    return [
      `${indent}${isLast ? "└── " : "├── "}${inOneLine(shown ?? "")}/`,
      ...drawFolders(children ?? [], `${indent}${isLast ? "    " : "│   "}`),
    ];
  });
}

/** The last part of the path, whichever way it's written. */
export const projectFolderName = (path: string | null | undefined): string =>
  path?.split(/[\\/]/).at(-1) || "project";
