import { getCurrentTabStoreActions } from "../../../chat";
import { keepText, pathBaseName, renamedPath } from "../../../files";
import { closeUnseen, discardFile, listOpenFiles } from "./openFiles";

/** Moves the tabs and unsaved text of a renamed file, or of all files in a renamed folder, to the new path. */
export function followRename({ oldPath, newPath }: { oldPath: string; newPath: string }): void {
  const store = getCurrentTabStoreActions()?.getState();
  if (!store?.currentPath) return;
  for (const { id, type, filePath = "", planUrl } of store.tabs) {
    const moved = renamedPath(filePath, oldPath, newPath);
    if (type !== "file" || moved === filePath) continue;
    const text = listOpenFiles()
      .find(({ path }) => path === filePath)
      ?.textToKeep();
    closeUnseen(moved);
    if (text) keepText(store.currentPath, moved, text);
    void discardFile(filePath);
    store.updateTab(id, { filePath: moved, title: pathBaseName(moved), ...(planUrl && { planUrl: moved }) });
  }
}
