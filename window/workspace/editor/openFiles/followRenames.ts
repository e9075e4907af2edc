import type { FileRename } from "../../../../contract";
import { getCurrentTabStoreActions } from "../../../chat";
import { getFileViewMode } from "../../../engine";
import { pathBaseName, presentPath } from "../../../files";
import { keepPlace, placeIn } from "../editorPlaces";
import { moveFiles, showFileAs } from "./openFiles";

/**
 * Moves the tabs of renamed files, or of all files in renamed folders, to the new paths. The user can write on there. All
 * move at once, since a file can get the name of another.
 */
export function followRenames(renames: readonly FileRename[]): void {
  const store = getCurrentTabStoreActions()?.getState();
  const project = store?.currentPath;
  if (!project) return;
  const tabs = store.tabs.flatMap(({ id, type, filePath: from = "", planUrl }) => {
    const to = presentPath(from, renames);
    return type === "file" && to !== from ? [{ id, from, to, planUrl }] : [];
  });
  const moving = new Set(tabs.map(({ id }) => id));
  const staying = new Set(store.tabs.flatMap(({ id, filePath }) => (moving.has(id) ? [] : filePath)));
  // Where the new path has a tab, that one shows the file, and this one keeps the text that was replaced.
  const moved = tabs
    .filter(({ to }) => !staying.has(to))
    .map((tab) => ({ ...tab, place: placeIn(project, tab.from), mode: getFileViewMode(tab.from) }));
  for (const { to, place, mode } of moved) {
    keepPlace(project, to, place);
    showFileAs(to, mode);
  }
  moveFiles(moved);
  for (const { id, to, planUrl } of moved)
    store.updateTab(id, { filePath: to, title: pathBaseName(to), ...(planUrl && { planUrl: to }) });
}
