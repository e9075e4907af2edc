/*
 * Loads the tree of a project and changes it as folders open and entries come and go. A full load
 * runs from `fetchDirectoryTree` to `setDirectoryTree`; opening a folder runs from `toggleFolder`
 * to `expandIgnoredDirectory`, which puts that folder's entries into the existing tree. The load
 * counter, the shown project and the folders being read are kept outside the store, so changing
 * them notifies no subscriber.
 */
import type { FileTreeNode } from "../../../contract";
import { LogCategory, logger } from "../../core";
import * as FileBrowserService from "../service/fileBrowserService";
import { readDirectory } from "../service/fileSystemService";
import { parseProjectOpenErrorCode } from "../service/projectOpenError";
import * as FileTreeOperations from "../tree/fileTreeOperations";
import { sanitizeDirectoryTree } from "../tree/sanitizeDirectoryTree";
import type { GetFileBrowser, PendingCreate, SetFileBrowser, TreeActions } from "./fileBrowserState";

export function createTreeActions(set: SetFileBrowser, get: GetFileBrowser): TreeActions {
  /** Identifies the newest load. Results of older loads may belong to a project that is no longer open. */
  let newestLoad = 0;
  // Reloading the same project keeps its old tree visible until the new one arrives.
  let shownProject: string | undefined;
  const loadingFolders = new Set<string>();

  return {
    fetchDirectoryTree: async (projectPath) => {
      if (!projectPath) return;
      const load = ++newestLoad;
      // The default is evaluated when `finish` is called, and also applies if undefined is passed,
      // so a failure without a code leaves the stored one as it is.
      const finish = (tree: FileTreeNode[], loadErrorCode = get().loadErrorCode) => {
        // If load 1 answers after load 2 has started, 1 differs from 2 and the result is dropped.
        // `isLoading` then stays true for load 2.
        if (load !== newestLoad) return;
        if (loadErrorCode !== get().loadErrorCode) set({ loadErrorCode }, false, "fileBrowser/setLoadError");
        get().setDirectoryTree(tree);
        set({ isLoading: false }, false, "fileBrowser/clearLoading");
      };
      // Clears the old project's files at once, because they would look like those of the new project.
      if (projectPath !== shownProject) get().setDirectoryTree([]);
      shownProject = projectPath;
      set({ isLoading: true, loadErrorCode: null }, false, "fileBrowser/setLoading");
      try {
        const result = await FileBrowserService.fetchDirectoryTree(projectPath);
        if (result.success) return finish(result.tree);
        logger.error(LogCategory.FILE_BROWSER, "{}", result.error || "Unknown error fetching directory tree");
        finish([], result.errorCode);
      } catch (error) {
        logger.error(LogCategory.FILE_BROWSER, "Exception fetching directory tree: {}", error);
        // Turns null into undefined, because only undefined triggers the default in `finish`.
        finish([], parseProjectOpenErrorCode(error) ?? undefined);
      }
    },

    noteProjectGone: () => {
      // Makes a running load outdated, so that its late result can't overwrite the error set here.
      newestLoad++;
      set(
        { directoryTree: [], loadErrorCode: "PROJECT_GONE", isLoading: false },
        false,
        "fileBrowser/setLoadError",
      );
    },

    setDirectoryTree: (tree) =>
      set(
        ({ pendingCreate, loadErrorCode }) => {
          const directoryTree = sanitizeDirectoryTree(tree);
          return {
            directoryTree,
            // If the tree has entries, a missing project folder has come back.
            loadErrorCode: directoryTree.length > 0 ? null : loadErrorCode,
            pendingCreate: pendingCreate && hasPlace(pendingCreate, directoryTree) ? pendingCreate : null,
          };
        },
        false,
        "selection/setDirectoryTree",
      ),

    toggleFolder: (path) => {
      const expandedFolders = new Set(get().expandedFolders);
      // `delete` returns true if the folder was open, so in that case this click closes it.
      const opens = !expandedFolders.delete(path);
      if (opens) expandedFolders.add(path);
      set({ expandedFolders }, false, "fileBrowser/toggleFolder");
      const node = opens ? FileTreeOperations.findNodeByPath(path, get().directoryTree) : null;
      // A folder that seems empty may be an ignored one or a link. The host loads their contents only on request.
      if (!node?.is_directory || (node.children.length > 0 && !get().loadedFolders.has(path))) return;
      logger.info(LogCategory.FILE_BROWSER, "[LazyLoad] Expanding directory: {}", path);
      // Nothing waits for this promise; `expandIgnoredDirectory` logs a failed read itself.
      void get().expandIgnoredDirectory(path);
    },

    expandIgnoredDirectory: async (path) => {
      // A second request during a read is dropped, not queued.
      if (loadingFolders.has(path)) {
        logger.debug(LogCategory.FILE_BROWSER, "[LazyLoad] Already fetching: {}", path);
        return;
      }
      loadingFolders.add(path);
      logger.info(LogCategory.FILE_BROWSER, "[LazyLoad] Fetching contents of: {}", path);
      try {
        const entries = (await readDirectory(path)) ?? [];
        logger.info(LogCategory.FILE_BROWSER, "[LazyLoad] Loaded {} items for: {}", entries.length, path);
        // Read after the wait, because the tree may have changed in the meantime.
        const { directoryTree, loadedFolders, expandedFolders, expandIgnoredDirectory } = get();
        // Entries of an ignored folder count as ignored too, at every depth.
        const isIgnored = FileTreeOperations.findNodeByPath(path, directoryTree)?.isIgnored;
        const children = isIgnored ? entries.map(markIgnored) : entries;
        set(
          {
            directoryTree: withChildren(directoryTree, path, children),
            loadedFolders: new Set(loadedFolders).add(path),
          },
          false,
          "fileBrowser/expandIgnoredDirectory",
        );
        // Subfolders that are already expanded but came without children would look empty, so they
        // are loaded as well. This repeats level by level and stops at closed folders. The inner
        // `path` is the subfolder's.
        for (const { path, is_directory, children } of entries)
          if (is_directory && children.length === 0 && expandedFolders.has(path))
            void expandIgnoredDirectory(path);
      } catch (error) {
        logger.error(LogCategory.FILE_BROWSER, "[LazyLoad] Error fetching: {} {}", path, error);
      } finally {
        // Runs after a failure too, so that opening the folder again can retry.
        loadingFolders.delete(path);
      }
    },

    setExpandedFolders: (expandedFolders) =>
      set({ expandedFolders }, false, "fileBrowser/setExpandedFolders"),

    addFileToTree: (projectPath, filePath, isDirectory) =>
      set(
        ({ directoryTree }) => ({
          directoryTree: FileTreeOperations.changeTree(directoryTree, projectPath, [
            { type: isDirectory ? "addDir" : "addFile", path: filePath },
          ]),
        }),
        false,
        "fileBrowser/addFileToTree",
      ),

    removeFileFromTree: (path) =>
      set(
        ({ directoryTree, selectedPaths }) => ({
          directoryTree: FileTreeOperations.removeFileFromTree(directoryTree, path),
          selectedPaths: FileTreeOperations.cleanupSelectedPathsAfterRemoval(selectedPaths, path),
        }),
        false,
        "fileBrowser/removeFileFromTree",
      ),

    findNodeByPath: FileTreeOperations.findNodeByPath,

    // A new key starts ascending. Choosing the same key again switches to descending, and a third
    // time back to ascending.
    setSort: (key) =>
      set(
        ({ sortBy, sortDirection }) => ({
          sortBy: key,
          sortDirection: key === sortBy && sortDirection === "asc" ? "desc" : "asc",
        }),
        false,
        "fileBrowser/setSort",
      ),
  };
}

/** Whether the folder for a new entry still exists. An empty tree may still be loading, so it counts as yes. */
function hasPlace({ parentPath }: PendingCreate, tree: FileTreeNode[]): boolean {
  const [first] = tree;
  if (!first) return true;
  // The project folder is derived from the first top-level entry: for "/work/app/src" the last
  // separator is at 9, which gives "/work/app". For "/src" it is at 0, and `end || 1` keeps the
  // "/" instead of an empty string.
  const end = Math.max(first.path.lastIndexOf("/"), first.path.lastIndexOf("\\"));
  const projectFolder = end < 0 ? null : first.path.slice(0, end || 1);
  return parentPath === projectFolder || FileTreeOperations.findNodeByPath(parentPath, tree) !== null;
}

const markIgnored = (node: FileTreeNode): FileTreeNode => ({
  ...node,
  isIgnored: true,
  children: (node.children ?? []).map(markIgnored),
});

/**
 * Copies only the nodes on the way to the changed folder. Other nodes stay the same objects, so
 * comparisons by reference still hold for them. If the path isn't in the tree, every node is
 * returned as it was.
 */
function withChildren(tree: FileTreeNode[], path: string, children: FileTreeNode[]): FileTreeNode[] {
  return tree.map((node) => {
    if (node.path === path) return { ...node, children };
    if (node.children.length === 0) return node;
    const below = withChildren(node.children, path, children);
    // `below` is always a new array, so its elements are compared to find out whether anything
    // changed.
    return below.some((child, place) => child !== node.children[place]) ? { ...node, children: below } : node;
  });
}
