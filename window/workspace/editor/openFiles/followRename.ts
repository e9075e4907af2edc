import { getCurrentTabStoreActions } from "../../../chat";
import { getFileViewMode } from "../../../engine";
import { pathBaseName, renamedPath } from "../../../files";
import { keepPlace, placeIn } from "../editorPlaces";
import { moveFile, showFileAs } from "./openFiles";

/** Moves the tabs of a renamed file, or of all files in a renamed folder, to the new path. The user can write on there. */
export function followRename({ oldPath, newPath }: { oldPath: string; newPath: string }): void {
  const store = getCurrentTabStoreActions()?.getState();
  if (!store?.currentPath) return;
  for (const { id, type, filePath = "", planUrl } of store.tabs) {
    const moved = renamedPath(filePath, oldPath, newPath);
    // Where the new path has a tab, that one shows the file, and this one keeps the text that was replaced.
    if (type !== "file" || moved === filePath || store.tabs.some((tab) => tab.filePath === moved)) continue;
    keepPlace(store.currentPath, moved, placeIn(store.currentPath, filePath));
    showFileAs(moved, getFileViewMode(filePath));
    moveFile(filePath, moved);
    store.updateTab(id, { filePath: moved, title: pathBaseName(moved), ...(planUrl && { planUrl: moved }) });
  }
}
