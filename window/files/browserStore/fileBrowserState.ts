import type { FileTreeNode } from "../../../contract";
import type { SelectionState } from "../selection/fileSelectionService";
import type { ProjectOpenErrorCode } from "../service/projectOpenError";
import type { SortDirection, SortKey } from "../tree/sortDirectoryTree";

/** The chat whose stored file selection the file browser shows. */
export interface SelectionOwner {
  projectPath: string;
  sessionId: string;
}

export interface PendingCreate {
  parentPath: string;
  type: "file" | "folder";
}

export interface FileBrowserData {
  /** the project's top-level entries */
  directoryTree: FileTreeNode[];
  sortedDirectoryTree: FileTreeNode[];
  sortBy: SortKey;
  sortDirection: SortDirection;
  expandedFolders: Set<string>;
  /**
   * folders that were loaded only when they were opened, such as ignored ones; the host may not report changes in them,
   * so they are reloaded whenever they are opened
   */
  loadedFolders: ReadonlySet<string>;
  contextMenu: { node: FileTreeNode; position: { x: number; y: number } } | null;
  /** the entry being renamed in its row */
  editingNode: FileTreeNode | null;
  /** the open row for creating an entry */
  pendingCreate: PendingCreate | null;
  isLoading: boolean;
  loadErrorCode: ProjectOpenErrorCode | null;
  /** selected files, and folders that are selected as a whole */
  selectedPaths: Set<string>;
  selectionOwner: SelectionOwner | null;
  selectionStates: Map<string, SelectionState>;
  rootSelectionState: SelectionState;
}

export interface TreeActions {
  /** Makes the host open the project, and loads its tree. */
  fetchDirectoryTree(projectPath: string | null | undefined): Promise<void>;
  /** Called when the project's folder was renamed, moved or deleted. */
  noteProjectGone(): void;
  setDirectoryTree(tree: FileTreeNode[] | FileTreeNode | null | undefined): void;
  toggleFolder(path: string): void;
  /** Loads the contents of a folder that the host doesn't watch, and of open folders inside it. */
  expandIgnoredDirectory(path: string): Promise<void>;
  setExpandedFolders(paths: Set<string>): void;
  addFileToTree(projectPath: string, filePath: string, isDirectory: boolean): void;
  removeFileFromTree(path: string): void;
  findNodeByPath(path: string, tree: FileTreeNode[]): FileTreeNode | null;
  /** Sorts by `key`, or reverses the order if the tree is already sorted by it. */
  setSort(key: SortKey): void;
}

export interface EditActions {
  setContextMenu(menu: FileBrowserData["contextMenu"]): void;
  setEditingNode(node: FileTreeNode | null): void;
  startCreate(parentPath: string, type: PendingCreate["type"]): void;
  /** Closes the row for a new entry. With `target`, only if the row is still that one. */
  cancelCreate(target?: PendingCreate): void;
  createFile(projectPath: string, parentPath: string, name: string, content?: string): Promise<boolean>;
  createFolder(projectPath: string, parentPath: string, name: string): Promise<boolean>;
  deleteNode(path: string): Promise<void>;
  /** Renames an entry. The tree changes when the host reports the rename. */
  renameNodeInTree(oldPath: string, newName: string): Promise<void>;
}

export interface SelectionActions {
  /** Shows a chat's stored selection without storing it again. */
  setSelectedPaths(paths: Iterable<string>, projectPath?: string | null, sessionId?: string | null): void;
  /** Shows no chat's selection, and stores nothing. */
  resetFileBrowserSelection(): void;
  /** Clears the selection in the browser without storing that. */
  clearSelection(): void;
  clearSelectionAndPersist(): void;
  /** Keeps a renamed file selected, and everything in a renamed folder. */
  followRenameInSelection(oldPath: string, newPath: string): void;
  toggleFileSelection(path: string): void;
  toggleMultipleFiles(paths: string[]): void;
  toggleDirectorySelection(path: string): void;
  toggleRootSelection(): void;
}

export interface FileBrowserState extends FileBrowserData, TreeActions, EditActions, SelectionActions {}

/** Changes the store. The label names the change in developer tools. */
export type SetFileBrowser = (
  change: Partial<FileBrowserData> | ((state: FileBrowserState) => Partial<FileBrowserData>),
  replace: false,
  label: string,
) => void;
export type GetFileBrowser = () => FileBrowserState;

export const initialFileBrowserData = (): FileBrowserData => ({
  directoryTree: [],
  sortedDirectoryTree: [],
  sortBy: "name",
  sortDirection: "asc",
  expandedFolders: new Set(),
  loadedFolders: new Set(),
  contextMenu: null,
  editingNode: null,
  pendingCreate: null,
  isLoading: false,
  loadErrorCode: null,
  selectedPaths: new Set(),
  selectionOwner: null,
  selectionStates: new Map(),
  rootSelectionState: "none",
});
