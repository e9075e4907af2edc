import { getProjectStoreState } from "../../../core";
import { type FileViewMode, setFileViewMode } from "../../../engine";
import { findKeptTexts, isMarkdownFile } from "../../../files";
import { OpenFile } from "./OpenFile";

/** The files whose text this window holds, by path. */
const files = new Map<string, OpenFile>();

/** The file's text, loaded if it isn't here yet. */
export function openFile(path: string, projectPath: string): OpenFile {
  const known = files.get(path);
  // The window heard of no change while it showed another project.
  if (known && !known.isShown) void known.followDisk();
  const file = known ?? new OpenFile(path, projectPath);
  files.set(path, file);
  return file;
}

export const listOpenFiles = (): OpenFile[] => [...files.values()];

/** Shows a markdown file as text, for example to go to a line, or as a page; other files are always text. */
export function showFileAs(path: string, mode: FileViewMode): void {
  if (!isMarkdownFile(path)) return;
  setFileViewMode(path, mode);
  files.get(path)?.redraw();
}

/** A file that no editor has shown since the start may hold unsaved text as well. */
async function findFile(path: string): Promise<OpenFile | undefined> {
  const projectPath = getProjectStoreState()?.currentProjectPath;
  if (files.has(path) || !projectPath) return files.get(path);
  const [kept] = await findKeptTexts(projectPath, [path]);
  return kept === undefined ? files.get(path) : openFile(path, projectPath);
}

/** Writes the user's text, whether the file is on screen or not. False when that failed. */
export const saveFile = async (path: string): Promise<boolean> =>
  (await (await findFile(path))?.save()) ?? true;

export const discardFile = async (path: string): Promise<void> =>
  // A known file is discarded without any wait, since the window may be about to close.
  (files.get(path) ?? (await findFile(path)))?.discard();

/** The project's folder is gone. What was unsaved stays with the host, in case it comes back. */
export function closeFilesOf(projectPath: string): void {
  for (const [path, file] of files) {
    if (file.projectPath !== projectPath || file.isShown) continue;
    file.close();
    files.delete(path);
  }
}

/** Loads what the user left unsaved, so that the window knows of it, and lets go of what has no tab any more. */
export async function keepFilesOfTabs(paths: ReadonlySet<string>, projectPath: string): Promise<void> {
  for (const [path, file] of files) {
    if (paths.has(path) || file.isShown || file.getState().edits !== "none") continue;
    file.close();
    files.delete(path);
  }
  const unknown = [...paths].filter((path) => !files.has(path));
  for (const path of await findKeptTexts(projectPath, unknown)) openFile(path, projectPath);
}
