/*
 * Remembers in the app's storage whether a file is shown for editing or as a preview. Files that
 * aren't Markdown get "edit", whatever is stored.
 */
import { appStorage, getProjectStoreState } from "../../core";
import { isMarkdownFile, lastingPath } from "../../files";

export type FileViewMode = "edit" | "preview";

const KEY = "fileViewModes";
const MOST_KEPT = 50;

const nameOf = (path: string): string => lastingPath(getProjectStoreState()?.currentProjectPath ?? "", path);

/** The mode that the user chose for each file, by its lasting path, newest last. */
const readChosen = () => Object.entries(appStorage.getItem<Record<string, FileViewMode>>(KEY) ?? {});

export const getFileViewMode = (path: string | null | undefined): FileViewMode =>
  path && isMarkdownFile(path)
    ? (readChosen().find(([name]) => name === nameOf(path))?.[1] ?? "preview")
    : "edit";

export function setFileViewMode(path: string, mode: FileViewMode): void {
  const name = nameOf(path);
  const others = readChosen().filter(([other]) => other !== name);
  // The file is removed and added again at the end, so a 51st file pushes out the one set longest
  // ago.
  appStorage.setItem(KEY, Object.fromEntries([...others, [name, mode]].slice(-MOST_KEPT)));
}
