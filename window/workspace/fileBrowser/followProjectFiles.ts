import type { FileChange, FileTreeNode } from "../../../contract";
import { chatStore } from "../../chat";
import { getProjectStoreState, LogCategory, logger, tellProjectGone } from "../../core";
import { isPathInside, pathSep, rebasePathSeparators, useFileBrowserStore } from "../../files";
import { applyToTree, effectiveChanges, type PendingFileChange, withoutDeleted } from "./fileChanges";

/** After a first change the tree takes further ones together, so often at most. */
const BATCH_MS = 500;

let pending: PendingFileChange[] = [];
let pause: ReturnType<typeof setTimeout> | undefined;

const openProject = () => getProjectStoreState()?.currentProjectPath ?? null;

/** Keeps the project's tree as the disk is, for as long as the window is open. */
export function followProjectFiles(): void {
  window.hostAPI.onFileChange((_event, change) => noteFileChange(change));
  window.hostAPI.ipc.on("refreshed-tree", (_event, tree) => takeRefreshedTree(tree));
  useFileBrowserStore.subscribe(({ loadErrorCode }, before) => {
    // The files' panel, which says so too, may be closed.
    if (loadErrorCode !== before.loadErrorCode)
      tellProjectGone(loadErrorCode === "PROJECT_GONE" ? openProject() : null);
  });
}

function noteFileChange({ type, path }: FileChange): void {
  const root = openProject();
  // The tree doesn't show what is in a file.
  if (!root || type === "change") return;
  // The project's own folder is gone. Once it's back, its tree is read again.
  if (type === "delete" && path === root) return useFileBrowserStore.getState().noteProjectGone();
  if (!isPathInside(path, root, pathSep)) {
    logger.debug(LogCategory.FILE_BROWSER, "A change outside of {}: {} {}", root, type, path);
    return;
  }
  pending.push({ type, path: rebasePathSeparators(path, root, pathSep), root });
  if (!pause) processPendingFileChanges();
}

/** Shows what has come until now, and what comes in the next moment together after it. */
function processPendingFileChanges(): void {
  pause = setTimeout(() => {
    pause = undefined;
    if (pending.length > 0) processPendingFileChanges();
  }, BATCH_MS);
  const root = openProject();
  const changes = effectiveChanges(pending.filter((change) => change.root === root));
  pending = [];
  if (changes.length === 0) return;

  const { directoryTree, selectedPaths, setDirectoryTree } = useFileBrowserStore.getState();
  setDirectoryTree(applyToTree(directoryTree, changes));
  const selection = withoutDeleted(selectedPaths, changes);
  if (selection.length < selectedPaths.size)
    void chatStore.getState().setSelectedPathsForActiveChat(selection, { persist: true });
}

/** An empty tree tells nothing: it may come from a project that is only just opening. */
function takeRefreshedTree(tree: FileTreeNode[]): void {
  if (!tree?.length) return;
  useFileBrowserStore.getState().setDirectoryTree(tree);
  const { directoryTree, expandedFolders, findNodeByPath, expandIgnoredDirectory } =
    useFileBrowserStore.getState();
  // Ignored folders and links come without what was loaded of them.
  for (const path of expandedFolders) {
    const node = findNodeByPath(path, directoryTree);
    if (node?.is_directory && node.children.length === 0) void expandIgnoredDirectory(path);
  }
}
