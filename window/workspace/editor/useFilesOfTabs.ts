/*
 * Connects the tab store with the open files in two independent effects. One copies into the store
 * which files have unsaved changes, and the other passes on the paths of the file tabs whenever
 * these or the project change.
 */
import { useEffect } from "react";
import { hear } from "../../bridge";
import { useTabStore, useTabStoreContext } from "../../chat";
import { keepFilesOfTabs, listOpenFiles } from "./openFiles/openFiles";

/** Loads the unsaved files that have tabs, and marks their tabs. */
export function useFilesOfTabs(): void {
  const store = useTabStoreContext();
  const projectPath = useTabStore(({ currentPath }) => currentPath);
  const paths = useTabStore(({ tabs }) =>
    tabs.flatMap(({ type, filePath }) => (type === "file" && filePath ? filePath : [])),
  );

  useEffect(() => {
    const { addUnsavedFile, removeUnsavedFile } = store.getState();
    const stop = hear("monaco-unsaved-changes", ({ filePath, hasUnsavedChanges }) => {
      if (hasUnsavedChanges) addUnsavedFile(filePath);
      else removeUnsavedFile(filePath);
    });
    // Events only report later changes, so files that already have edits are added here.
    for (const { path, getState } of listOpenFiles()) if (getState().edits !== "none") addUnsavedFile(path);
    return stop;
  }, [store]);

  useEffect(() => {
    // Two tabs with the same file count once in the set.
    if (projectPath) void keepFilesOfTabs(new Set(paths), projectPath);
  }, [paths, projectPath]);
}
