/*
 * Builds the store actions that create, delete and rename entries. Each of these asks the host
 * service first and changes the store only after it reports success; failures are logged and leave
 * the tree as it was. Creating and deleting update the tree directly, while a rename updates the
 * paths held in the store and raises an event.
 */
import { raise } from "../../bridge";
import { LogCategory, logger } from "../../core";
import { renamedPath } from "../paths/relativePaths";
import * as FileBrowserService from "../service/fileBrowserService";
import type { EditActions, GetFileBrowser, PendingCreate, SetFileBrowser } from "./fileBrowserState";

const logError = (template: string, ...args: unknown[]) =>
  logger.error(LogCategory.FILE_BROWSER, template, ...args);

export function createEditActions(set: SetFileBrowser, get: GetFileBrowser): EditActions {
  // Without a target, this closes whatever row is open. With one, a row for another folder or kind
  // stays, and if no row is open the change is empty.
  const closeRow = (label: string, target?: PendingCreate) =>
    set(
      ({ pendingCreate }) => {
        const isOther =
          target && (pendingCreate?.parentPath !== target.parentPath || pendingCreate.type !== target.type);
        return isOther ? {} : { pendingCreate: null };
      },
      false,
      label,
    );

  async function create(
    type: PendingCreate["type"],
    projectPath: string,
    parentPath: string,
    work: () => Promise<{ success: boolean; path?: string; error?: string }>,
  ): Promise<boolean> {
    try {
      const { success, path, error } = await work();
      // A success without a path also counts as a failure, since the tree needs the path to place
      // the entry.
      if (!success || !path) {
        logError("{}", error || `Unknown error creating ${type}`);
        return false;
      }
      // The target matters because the user may have opened another row while the host was
      // working, and that one has to stay.
      closeRow("fileBrowser/closeCreateRow", { parentPath, type });
      get().addFileToTree(projectPath, path, type === "folder");
      return true;
    } catch (error) {
      logError(`Exception creating ${type}: {}`, error);
      return false;
    }
  }

  return {
    setContextMenu: (contextMenu) => set({ contextMenu }, false, "fileBrowser/setContextMenu"),
    setEditingNode: (editingNode) => set({ editingNode }, false, "fileBrowser/setEditingNode"),

    startCreate: (parentPath, type) => {
      // The check is needed because toggleFolder would close a folder that is already open.
      if (!get().expandedFolders.has(parentPath)) get().toggleFolder(parentPath);
      set({ pendingCreate: { parentPath, type }, editingNode: null }, false, "fileBrowser/startCreate");
    },
    cancelCreate: (target) => closeRow("fileBrowser/cancelCreate", target),

    createFile: (projectPath, parentPath, name, content = "") =>
      create("file", projectPath, parentPath, async () => {
        const result = await FileBrowserService.createFile(parentPath, name, content);
        return result.success ? { success: true, path: result.filePath } : result;
      }),
    createFolder: (projectPath, parentPath, name) =>
      create("folder", projectPath, parentPath, async () => {
        const result = await FileBrowserService.createFolder(parentPath, name);
        return result.success ? { success: true, path: result.folderPath } : result;
      }),

    deleteNode: async (path) => {
      // The node tells the service whether to delete a file or a folder, so a path that isn't in
      // the tree can't be deleted.
      const node = get().findNodeByPath(path, get().directoryTree);
      if (!node) return logError("Node not found: {}", path);
      try {
        const result = await FileBrowserService.deleteNode(path, node.is_directory);
        if (!result.success) return logError("{}", result.error || "Unknown error deleting node");
        get().removeFileFromTree(path);
      } catch (error) {
        logError("Exception deleting node: {}", error);
      }
    },

    renameNodeInTree: async (oldPath, newName) => {
      // Only the last path segment changes: "/p/src/a" with "b" becomes "/p/src/b". The
      // replacement is a function so that a "$&" in the new name is inserted as it is.
      const newPath = oldPath.replace(/[^/\\]+$/, () => newName);
      if (newPath === oldPath) return get().setEditingNode(null);
      const result = await FileBrowserService.renameNode(oldPath, newName);
      if (!result.success)
        return logError("{}", result.error || `Failed to rename: ${oldPath} to ${newName}`);
      set(
        ({ expandedFolders }) => ({
          editingNode: null,
          expandedFolders: new Set([...expandedFolders].map((path) => renamedPath(path, oldPath, newPath))),
        }),
        false,
        "fileBrowser/renameNodeInTree",
      );
      get().followRenameInSelection(oldPath, newPath);
      raise("file-renamed", [{ oldPath, newPath }]);
      // A folder that was loaded on opening is read again here, because the host may not report
      // the rename in it.
      const parent = oldPath.replace(/[/\\][^/\\]+$/, "");
      if (get().loadedFolders.has(parent)) void get().expandIgnoredDirectory(parent);
    },
  };
}
