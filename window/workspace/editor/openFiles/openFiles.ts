import { getProjectStoreState } from "../../../core";
import { type FileViewMode, setFileViewMode } from "../../../engine";
import {
  type CodeReference,
  fileSystemService,
  findKeptTexts,
  isMarkdownFile,
  pathBaseName,
} from "../../../files";
import { i18n } from "../../../i18n";
import { useNotificationQueueStore } from "../../../notices";
import { OpenFile } from "./OpenFile";

/** The files whose text is loaded in this window, by path. */
const files = new Map<string, OpenFile>();

export function openFile(path: string, projectPath: string): OpenFile {
  const known = files.get(path);
  // While the window showed another project, it didn't get this file's changes.
  if (known && !known.isShown) void known.followDisk();
  const file = known ?? new OpenFile(path, projectPath);
  files.set(path, file);
  return file;
}

export const listOpenFiles = (): OpenFile[] => [...files.values()];

/** Switches a markdown file between its text and its rendered page. Other files are always shown as text. */
export function showFileAs(path: string, mode: FileViewMode): void {
  if (!isMarkdownFile(path)) return;
  setFileViewMode(path, mode);
  files.get(path)?.redraw();
}

/** Finds a file by its path. It may have unsaved text even if no editor has shown it yet. */
async function findFile(path: string): Promise<OpenFile | undefined> {
  const projectPath = getProjectStoreState()?.currentProjectPath;
  if (files.has(path) || !projectPath) return files.get(path);
  const [kept] = await findKeptTexts(projectPath, [path]);
  return kept === undefined ? files.get(path) : openFile(path, projectPath);
}

/** Returns the lines as the editor shows them, or undefined if the file has no unsaved changes. */
export function unsavedTextOf({ absPath, startLine, endLine }: CodeReference): string | undefined {
  const file = files.get(absPath);
  if (file?.getState().edits === "none") return undefined;
  return file?.model
    ?.getLinesContent()
    .slice(startLine - 1, endLine)
    .join("\n");
}

/** Saves the file, whether or not it's on screen. Returns false if that failed. */
export const saveFile = async (path: string): Promise<boolean> =>
  (await (await findFile(path))?.save()) ?? true;

/** Saves a document of the studio without waiting for a pause in writing. */
export const saveUnasked = async (path: string): Promise<void> => files.get(path)?.saveUnasked();

/** Names the files that couldn't be saved. Their editors say why. */
export function tellUnsaved(paths: string[]): void {
  const names = paths.map((path) => pathBaseName(path)).join(", ");
  if (names)
    useNotificationQueueStore.getState().showTransientError(i18n.t("fileBrowser:editor.notSaved", { names }));
}

export const discardFile = async (path: string): Promise<void> =>
  // A loaded file is discarded at once, since the window may be about to close.
  (files.get(path) ?? (await findFile(path)))?.discard();

/** Forgets what was loaded from this path, unless an editor shows it. */
function closeUnseen(path: string): void {
  const file = files.get(path);
  if (!file || file.isShown) return;
  file.close();
  files.delete(path);
}

/** Saves all text that the user has typed in this project. If some can't be saved, tells the user and returns false. */
export async function saveFilesOf(projectPath: string): Promise<boolean> {
  const unsaved = listOpenFiles().filter(
    (file) => file.projectPath === projectPath && file.getState().edits !== "none",
  );
  const isSaved = await Promise.all(unsaved.map((file) => file.save()));
  const failed = unsaved.filter((_file, place) => !isSaved[place]);
  tellUnsaved(failed.map(({ path }) => path));
  return failed.length === 0;
}

/** Takes the texts along when files are renamed. They can get one another's names. */
export function moveFiles(renames: readonly { from: string; to: string }[]): void {
  const moved = renames.flatMap(({ from, to }) => {
    const file = files.get(from);
    file?.leavePath();
    files.delete(from);
    return file ? [{ file, to }] : [];
  });
  for (const { file, to } of moved) {
    closeUnseen(to);
    files.set(to, file);
  }
  for (const { file, to } of moved) file.moveTo(to, (path) => files.has(path));
}

/** Called when the project's folder is gone. The host keeps unsaved text, in case the folder comes back. */
export function closeFilesOf(projectPath: string): void {
  for (const [path, file] of files) if (file.projectPath === projectPath) closeUnseen(path);
}

/** The functions that end the watches of the files with tabs, by path. */
const watches = new Map<string, () => void>();

/** Lets each tab follow its file when another program renames it, even if the user hasn't looked at the tab yet. */
function watchTabs(paths: ReadonlySet<string>): void {
  for (const path of paths) if (!watches.has(path)) watches.set(path, fileSystemService.watchFile(path));
  for (const [path, unwatch] of watches) {
    if (paths.has(path)) continue;
    unwatch();
    watches.delete(path);
  }
}

/** Loads files with tabs if they have unsaved text, and closes unchanged files without a tab. */
export async function keepFilesOfTabs(paths: ReadonlySet<string>, projectPath: string): Promise<void> {
  watchTabs(paths);
  for (const [path, file] of files)
    if (!paths.has(path) && file.getState().edits === "none") closeUnseen(path);
  const unknown = [...paths].filter((path) => !files.has(path));
  for (const path of await findKeptTexts(projectPath, unknown)) openFile(path, projectPath);
}
