/*
 * Changes which files are selected for a chat. The toggles, the rename and the clearing that
 * persists build a new set and pass it to `commit`, which hands it to the registered function if a
 * chat owns the selection, and otherwise writes it to the store. In the first case the store
 * changes only once that function calls `setSelectedPaths`, so callers can't rely on seeing the
 * result right after an action.
 */
import { renamedPath } from "../paths/relativePaths";
import * as FileSelectionService from "../selection/fileSelectionService";
import type {
  FileBrowserData,
  GetFileBrowser,
  SelectionActions,
  SelectionOwner,
  SetFileBrowser,
} from "./fileBrowserState";

type PersistSelection = (selection: { owner: SelectionOwner; paths: string[] }) => void;

let persistSelection: PersistSelection | null = null;

/**
 * Sets the function that stores a chat's selection. After storing, it must call `setSelectedPaths`; until then the
 * browser shows the old selection.
 */
export function registerSelectionPersistence(handler: PersistSelection): void {
  persistSelection = handler;
}

const NO_MARKS = { rootSelectionState: "none" } as const;
const withoutMarks = (): Partial<FileBrowserData> => ({ selectionStates: new Map(), ...NO_MARKS });

const sameOwner = (a: SelectionOwner | null, b: SelectionOwner | null) =>
  a?.projectPath === b?.projectPath && a?.sessionId === b?.sessionId;
/**
 * Sets hold no duplicates, so equal sizes and one-way containment are enough.
 */
const samePaths = (a: ReadonlySet<string>, b: ReadonlySet<string>) =>
  a.size === b.size && [...a].every((path) => b.has(path));

export function createSelectionActions(set: SetFileBrowser, get: GetFileBrowser): SelectionActions {
  // Marks can outlast the paths: `clearSelection`, for example, empties only `selectedPaths`.
  const hasMarks = () => get().rootSelectionState !== "none" || get().selectionStates.size > 0;

  function commit(selectedPaths: Set<string>, label: string): void {
    const { selectionOwner } = get();
    if (selectionOwner && persistSelection) {
      // The handler gets copies, so changing them doesn't alter the store's state.
      persistSelection({ owner: { ...selectionOwner }, paths: [...selectedPaths] });
      return;
    }
    set({ selectedPaths, ...(selectedPaths.size === 0 ? withoutMarks() : {}) }, false, label);
  }

  return {
    setSelectedPaths: (paths, projectPath, sessionId) => {
      const selectedPaths = new Set(paths);
      // Without both a project and a session there is no owner, and later commits go straight to
      // the store.
      const selectionOwner = projectPath && sessionId ? { projectPath, sessionId } : null;
      const isSame = samePaths(selectedPaths, get().selectedPaths);
      const marksRemain = selectedPaths.size === 0 && hasMarks();
      // Skips the update if nothing would change. Leftover marks on an empty selection still need
      // one, to remove them.
      if (isSame && sameOwner(selectionOwner, get().selectionOwner) && !marksRemain) return;
      set(
        {
          selectionOwner,
          ...(isSame ? {} : { selectedPaths }),
          ...(selectedPaths.size === 0 ? withoutMarks() : {}),
        },
        false,
        "selection/hydrate",
      );
    },

    resetFileBrowserSelection: () =>
      set(
        { selectedPaths: new Set(), selectionOwner: null, ...withoutMarks() },
        false,
        "fileBrowser/resetFileBrowserSelection",
      ),

    clearSelection: () => set({ selectedPaths: new Set() }, false, "fileBrowser/clearSelection"),

    clearSelectionAndPersist: () => {
      if (get().selectedPaths.size > 0 || hasMarks())
        commit(new Set(), "fileBrowser/clearSelectionAndPersist");
    },

    followRenameInSelection: (oldPath, newPath) => {
      const { selectedPaths } = get();
      // If two paths become equal through the rename, the Set merges them.
      const renamed = new Set([...selectedPaths].map((path) => renamedPath(path, oldPath, newPath)));
      if (!samePaths(renamed, selectedPaths)) commit(renamed, "selection/followRename");
    },

    toggleFileSelection: (path) => {
      const selectedPaths = new Set(get().selectedPaths);
      // `delete` returns false if the path wasn't selected, and only then is it added.
      if (!selectedPaths.delete(path)) selectedPaths.add(path);
      commit(selectedPaths, "selection/toggleFileSelection");
    },

    toggleMultipleFiles: (paths) =>
      commit(
        FileSelectionService.toggleMultipleFileSelection(paths, get().selectedPaths),
        "selection/toggleMultipleFiles",
      ),

    toggleDirectorySelection: (path) => {
      const { directoryTree, selectedPaths, selectionStates, findNodeByPath } = get();
      const node = findNodeByPath(path, directoryTree);
      commit(
        FileSelectionService.toggleDirectorySelection(path, node, selectedPaths, selectionStates.get(path)),
        "selection/selectDir",
      );
    },

    toggleRootSelection: () => {
      const { directoryTree, selectedPaths, rootSelectionState } = get();
      commit(
        FileSelectionService.toggleRootSelection(directoryTree, selectedPaths, rootSelectionState),
        "selection/selectRoot",
      );
    },
  };
}
