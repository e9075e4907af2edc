import { appStorage } from "../../core";
import { isMarkdownFile } from "../../files";

export type FileViewMode = "edit" | "preview";

const KEY = "fileViewModes";
const MOST_KEPT = 50;

/** The mode that the user chose for each file, by path, newest last. */
const readChosen = () => Object.entries(appStorage.getItem<Record<string, FileViewMode>>(KEY) ?? {});

export const getFileViewMode = (path: string | null | undefined): FileViewMode =>
  path && isMarkdownFile(path) ? (readChosen().find(([other]) => other === path)?.[1] ?? "preview") : "edit";

export function setFileViewMode(path: string, mode: FileViewMode): void {
  const others = readChosen().filter(([other]) => other !== path);
  appStorage.setItem(KEY, Object.fromEntries([...others, [path, mode]].slice(-MOST_KEPT)));
}
