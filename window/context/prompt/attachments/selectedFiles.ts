import { BENCHMARKS_FOLDER, type FileTreeNode } from "../../../../contract";
import { getPathSeparator } from "../../../core";
import { readFileContent, toRelativePath, useFileBrowserStore } from "../../../files";
import { toPromptPath } from "./promptPaths";

const ignoredPaths = (tree: readonly FileTreeNode[]): string[] =>
  tree.flatMap(({ path, isIgnored, children }) => [
    ...(isIgnored ? [path] : []),
    ...ignoredPaths(children ?? []),
  ]);

/** Whether the path leads out of the project. A cloned project can contain links to any of the user's files. */
const leadsOut = async (path: string, project: string | null | undefined): Promise<boolean> =>
  !!project &&
  path.startsWith(project + getPathSeparator()) &&
  (await window.hostAPI?.ipc?.invoke("chat:staysInProject", project, path)) === false;

/** The full contents of the files that the user selected, each in its own element. Unreadable files are left out. */
export async function getCheckedFilesContents(
  selectedPaths: Iterable<string>,
  projectPath: string | null | undefined,
): Promise<string> {
  const separator = getPathSeparator();
  // A benchmark's chat needs the files in the benchmarks folder, even if git ignores them.
  const tree = useFileBrowserStore.getState().directoryTree.filter(({ name }) => name !== BENCHMARKS_FOLDER);
  const ignored = new Set(ignoredPaths(tree));
  let text = "";
  for (const path of selectedPaths) {
    if (!path || path.endsWith(separator) || ignored.has(path)) continue;
    const [read, isForeign] = await Promise.all([
      readFileContent(path).catch(() => null),
      leadsOut(path, projectPath),
    ]);
    if (read === null) continue;
    const content = isForeign ? "(Not read: this is a link that leads out of the project.)" : read;
    const name = toPromptPath(toRelativePath(path, projectPath ?? "", separator));
    text += `<file name="${name}">\n${content && `${content}\n`}</file>\n\n`;
  }
  return text;
}
