import { type FileChange, NAME_PROBLEMS, type OpenResult, type SearchHit } from "../../../contract";
import { i18n } from "../../i18n";

type HostAPI = Window["hostAPI"];
const host = (): Partial<HostAPI> => globalThis.window?.hostAPI ?? {};

/** Returns a function of the host, or throws if a test or page doesn't have it. */
function member<Name extends keyof HostAPI>(name: Name): HostAPI[Name] {
  const found = host()[name];
  if (!found) throw new Error(`${String(name)}: the host bridge is not available`);
  return found as HostAPI[Name];
}

export const pathSep: string = host().pathSep ?? "/";
export const platform: string = host().platform ?? "browser";

const isMissingFile = (error: unknown) => String(error).includes("ENOENT");

/** Returns the file's text. A missing file gives null, or an empty text if the host reports it as an error. */
export async function readFileContent(path: string): Promise<string | null> {
  try {
    return await member("readFileContent")(path);
  } catch (error) {
    if (isMissingFile(error)) return "";
    throw error;
  }
}

export async function readFileAsDataUrl(path: string): Promise<string | null> {
  try {
    return await member("readFileAsDataUrl")(path);
  } catch (error) {
    if (isMissingFile(error)) return null;
    throw error;
  }
}

/**
 * Writes a file; null deletes it. If the file's text is no longer `before`, it isn't changed. If `content` lacks changes
 * by others, or has them again, `editedFrom` is `content` without the user's edits.
 */
export const writeFileContent = async (
  path: string,
  content: string | null,
  before?: string | null,
  editedFrom?: string,
): Promise<boolean> => member("writeFileContent")(path, content, before, editedFrom);

/** Returns the folder that the user picks, or an empty text. */
export async function openFolderDialog(): Promise<string> {
  try {
    return (await host().ipc?.invoke("open-folder-dialog")) || "";
  } catch {
    return "";
  }
}

export const setProjectDir = async (path: string) => member("setProjectDir")(path);
export const readDirectory = async (path: string) => member("readDirectory")(path);

type Search = (root: string, query: string, caseSensitive?: boolean) => Promise<SearchHit[]>;
export const searchProjectText: Search = async (...search) => member("searchProjectText")(...search);
export const searchProjectRegex: Search = async (...search) => member("searchProjectRegex")(...search);
export const searchFileNames: Search = async (...search) => member("searchFileNames")(...search);
export const searchContentOnly: Search = async (...search) => member("searchContentOnly")(...search);

export const getFileSize = async (path: string) => member("getFileSize")(path);
export const getFileLastModified = async (path: string) => member("getFileLastModified")(path);

/**
 * Makes the host tell when the file changes, even if it isn't in the project's tree, until the returned function is
 * called.
 */
export function watchFile(path: string): () => void {
  const ask = (channel: "watch-file" | "unwatch-file") =>
    void host()
      .ipc?.invoke(channel, path)
      .catch(() => {});
  ask("watch-file");
  return () => ask("unwatch-file");
}

/** Calls `changed` whenever the file is written, appears or disappears, until the returned function is called. */
export function followFile(path: string, changed: () => void): () => void {
  const hear = (_event: unknown, change: FileChange) => {
    if (change.path === path) changed();
  };
  host().onFileChange?.(hear);
  const unwatch = watchFile(path);
  return () => {
    unwatch();
    host().removeFileChangeListener?.(hear);
  };
}

export const getEnvVar = async (name: string): Promise<string | undefined> =>
  (await host().getEnvVar?.(name)) ?? undefined;

export const highlightSyntax = async (lines: string[], language: string): Promise<string[]> =>
  host().highlightSyntax?.(lines, language) ?? lines;

type FileSummaries = { summaries: { file_path: string; summary: string }[] | { error: string } };
export const getAllFileSummaries = async (): Promise<FileSummaries> =>
  host().ipc?.invoke("get-all-file-summaries") ?? {
    summaries: { error: "The host bridge is not available" },
  };

export const onProviderLoad = async (...providers: Parameters<HostAPI["onProviderLoad"]>) =>
  member("onProviderLoad")(...providers);

export const createFile = async (path: string, content = ""): Promise<boolean> =>
  host().ipc?.invoke("createFile", path, content) ?? false;
export const createFolder = async (path: string): Promise<boolean> =>
  host().ipc?.invoke("createFolder", path) ?? false;
export const deleteFile = async (path: string): Promise<boolean> =>
  host().ipc?.invoke("deleteFile", path) ?? false;
export const deleteFolder = async (path: string): Promise<boolean> =>
  host().ipc?.invoke("deleteFolder", path) ?? false;
export const renameNode = async (oldPath: string, newPath: string): Promise<boolean> =>
  host().ipc?.invoke("renameNode", oldPath, newPath) ?? false;
/** Returns what is wrong with a name, in the user's language, or null. */
export async function validateNodeName(
  name: string,
  isDirectory: boolean,
  parentPath: string,
): Promise<string | null> {
  const problem = await host().ipc?.invoke("validateNodeName", name, isDirectory, parentPath);
  const keys = Object.keys(NAME_PROBLEMS) as (keyof typeof NAME_PROBLEMS)[];
  const key = keys.find((key) => NAME_PROBLEMS[key] === problem);
  return key ? i18n.t(`fileBrowser:fallback.${key}`) : (problem ?? null);
}

/** Requests a new tree, which arrives as the event "refreshed-tree". */
export const forceRefreshTree = async (path: string): Promise<void> => host().forceRefreshTree?.(path);

/** Returns errors instead of rejecting. */
async function systemAction(act: (() => Promise<OpenResult>) | undefined): Promise<OpenResult> {
  if (!act) return { ok: false, error: "The host bridge is not available" };
  try {
    return await act();
  } catch (error) {
    return { ok: false, error: (error as Error)?.message || String(error) };
  }
}

const actionOn = (name: "openPath" | "revealItemInFolder" | "copyFileToClipboard") => (path: string) => {
  const action = host()[name];
  return systemAction(action && (async () => action(path)));
};
export const openWithDefaultApp = actionOn("openPath");
export const revealInFileManager = actionOn("revealItemInFolder");
/** The key of the text on a button that does this. Each system has its own word for its file manager. */
export const revealText =
  platform === "darwin"
    ? "fileBrowser:contextMenu.revealInFinder"
    : platform === "win32"
      ? "fileBrowser:contextMenu.showInExplorer"
      : "fileBrowser:contextMenu.showInFileManager";
/** Copies the file itself to the clipboard, not its text. */
export const copyFileToClipboard = actionOn("copyFileToClipboard");
