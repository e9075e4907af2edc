import { BENCHMARKS_FOLDER, type FileTreeNode } from "../../../../contract";
import { getPathSeparator } from "../../../core";
import { readFileContent, toRelativePath, useFileBrowserStore } from "../../../files";
import { toPromptPath } from "./promptPaths";

const ignoredPaths = (tree: readonly FileTreeNode[]): string[] =>
  tree.flatMap(({ path, isIgnored, children }) => [
    ...(isIgnored ? [path] : []),
    ...ignoredPaths(children ?? []),
  ]);

/** A link that came with a clone is ticked along with its folder, and can lead to any file of the user. */
const leadsOut = async (path: string, project: string | null | undefined): Promise<boolean> =>
  !!project &&
  path.startsWith(project + getPathSeparator()) &&
  (await window.hostAPI?.ipc?.invoke("chat:staysInProject", project, path)) === false;

/** The files that the user ticked, whole, each in an element of its own. One that can't be read is left out. */
export async function getCheckedFilesContents(
  selectedPaths: Iterable<string>,
  projectPath: string | null | undefined,
): Promise<string> {
  const separator = getPathSeparator();
  // A benchmark's chat needs its files, also where git ignores them.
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
