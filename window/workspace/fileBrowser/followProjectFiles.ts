import type { FileChange, FileTreeNode } from "../../../contract";
import { chatStore } from "../../chat";
import { getProjectStoreState, LogCategory, logger, tellProjectGone } from "../../core";
import {
  FileTreeOperations,
  isPathInside,
  pathSep,
  rebasePathSeparators,
  useFileBrowserStore,
} from "../../files";
import { type PendingFileChange, withoutDeleted } from "./fileChanges";

/** The tree shows a first change at once, and further ones together after this pause. */
const BATCH_MS = 500;

let pending: PendingFileChange[] = [];
let pause: ReturnType<typeof setTimeout> | undefined;

const openProject = () => getProjectStoreState()?.currentProjectPath ?? null;

/** Updates the project's tree when files change on disk, until the window closes. */
export function followProjectFiles(): void {
  window.hostAPI.onFileChange((_event, change) => noteFileChange(change));
  window.hostAPI.ipc.on("refreshed-tree", (_event, tree) => takeRefreshedTree(tree));
  useFileBrowserStore.subscribe(({ loadErrorCode }, before) => {
    // The files panel, which also reports a missing project folder, may be closed.
    if (loadErrorCode !== before.loadErrorCode)
      tellProjectGone(loadErrorCode === "PROJECT_GONE" ? openProject() : null);
  });
}

function noteFileChange({ type, path }: FileChange): void {
  const root = openProject();
  // The tree doesn't show the contents of files.
  if (!root || type === "change") return;
  // The project's root folder is gone. When it's back, its tree is read again.
  if (type === "delete" && path === root) return useFileBrowserStore.getState().noteProjectGone();
  if (!isPathInside(path, root, pathSep)) {
    logger.debug(LogCategory.FILE_BROWSER, "A change outside of {}: {} {}", root, type, path);
    return;
  }
  pending.push({ type, path: rebasePathSeparators(path, root, pathSep), root });
  if (!pause) processPendingFileChanges();
}

function processPendingFileChanges(): void {
  pause = setTimeout(() => {
    pause = undefined;
    if (pending.length > 0) processPendingFileChanges();
  }, BATCH_MS);
  const root = openProject();
  const changes = pending.filter((change) => change.root === root);
  pending = [];
  if (!root || changes.length === 0) return;

  const { directoryTree, selectedPaths, setDirectoryTree } = useFileBrowserStore.getState();
  setDirectoryTree(FileTreeOperations.changeTree(directoryTree, root, changes));
  const selection = withoutDeleted(selectedPaths, changes);
  if (selection.length < selectedPaths.size)
    void chatStore.getState().setSelectedPathsForActiveChat(selection, { persist: true });
}

/** An empty tree is ignored, since it may come from a project that is still opening. */
function takeRefreshedTree(tree: FileTreeNode[]): void {
  if (!tree?.length) return;
  useFileBrowserStore.getState().setDirectoryTree(tree);
  const { directoryTree, expandedFolders, findNodeByPath, expandIgnoredDirectory } =
    useFileBrowserStore.getState();
  // The new tree doesn't contain the entries of ignored folders and links, so expanded ones are loaded again.
  for (const path of expandedFolders) {
    const node = findNodeByPath(path, directoryTree);
    if (node?.is_directory && node.children.length === 0) void expandIgnoredDirectory(path);
  }
}
