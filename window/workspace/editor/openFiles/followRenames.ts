import { flushSync } from "react-dom";
import type { FileRename } from "../../../../contract";
import { getCurrentTabStoreActions } from "../../../chat";
import { withSlashes } from "../../../core";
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
  const staying = new Map(
    store.tabs.flatMap(({ id, type, filePath = "" }) =>
      type === "file" && !moving.has(id) ? [[filePath, id] as const] : [],
    ),
  );
  // The tab of a file that was replaced makes way. If it has unsaved text, the other does, unless it has that too.
  const isUnsaved = (path: string) => store.unsavedFiles.has(withSlashes(path));
  const isHeldUp = ({ to }: { to: string }) => staying.has(to) && isUnsaved(to);
  const moved = tabs
    .filter((tab) => !isHeldUp(tab))
    .map((tab) => ({ ...tab, place: placeIn(project, tab.from), mode: getFileViewMode(tab.from) }));
  const replaced = tabs.flatMap((tab) => {
    if (isHeldUp(tab)) return isUnsaved(tab.from) ? [] : tab.id;
    return staying.get(tab.to) ?? [];
  });
  // An editor that still showed a replaced file would go on with its text under the same path.
  flushSync(() => replaced.forEach(store.removeTab));
  for (const { to, place, mode } of moved) {
    keepPlace(project, to, place);
    showFileAs(to, mode);
  }
  moveFiles(moved);
  for (const { id, to, planUrl } of moved)
    store.updateTab(id, { filePath: to, title: pathBaseName(to), ...(planUrl && { planUrl: to }) });
}
