import { BENCHMARKS_FOLDER, type FileTreeNode } from "../../../../contract";
import { isSameProjectPath } from "../../../chat";
import { getPathSeparator } from "../../../core";
import { toRelativePath, useFileBrowserStore } from "../../../files";
import { inOneLine, toPromptPath } from "../attachments/promptPaths";

/** Describes the project's files for prompts, without ignored ones. */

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
  // Benchmarks have thousands of files that aren't part of the project and would fill every prompt.
  return filesIn(tree.filter(({ name }) => name !== BENCHMARKS_FOLDER));
}

/** The project's file tree, or an empty one if the window shows another project. */
function treeOfProject(projectPath: string | null | undefined): readonly FileTreeNode[] {
  const tree = useFileBrowserStore.getState().directoryTree;
  return isSameProjectPath(tree[0]?.path.replace(/[^\\/]+[\\/]?$/, ""), projectPath) ? tree : [];
}

export const describeFileTree = (projectPath: string | null | undefined): string =>
  listProjectFilePaths(projectPath, treeOfProject(projectPath))
    .map((path) => inOneLine(toPromptPath(path)))
    .join("\n");

/** The last part of a path with either kind of slash. */
export const projectFolderName = (path: string | null | undefined): string =>
  path?.split(/[\\/]/).at(-1) || "project";
