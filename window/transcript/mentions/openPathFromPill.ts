import { raise } from "../../bridge";
import { fileUrlOf, isAbsolutePath } from "../../core";
import { fileExtensionOf, HTML_EXTENSIONS, isBinaryOrMediaFile } from "../../files";
import { slashBaseName } from "./fileMentionContext";

export type OpenedPath = { ok: true } | { ok: false; error?: string };

interface OpenHandlers {
  handleFileOpened(path: string): unknown;
  handleOpenBrowserTab(url: string, title: string): unknown;
}

/** Without a tab store at hand, whoever shows tabs hears of it. */
const BY_EVENT: OpenHandlers = {
  handleFileOpened: (filePath) => raise("vantre-show-monaco-editor", { filePath }),
  handleOpenBrowserTab: (url, title) => raise("vantre-open-browser-tab", { url, title }),
};

/** Opens a path where it belongs: folders in the file manager, pages in a browser tab, text in the editor. */
export async function openPathFromPill(
  path: string,
  isDirectory: boolean,
  projectPath: string | null | undefined,
  handlers: OpenHandlers = BY_EVENT,
): Promise<OpenedPath> {
  if (!path) return { ok: false, error: "No path given." };
  if (!isAbsolutePath(path) && !projectPath)
    return { ok: false, error: "No project to resolve a relative path against." };
  const fullPath = isAbsolutePath(path) ? path : `${projectPath}/${path.replace(/^\.\//, "")}`;
  try {
    if (isDirectory) return await window.hostAPI.revealItemInFolder(fullPath);
    if (HTML_EXTENSIONS.has(fileExtensionOf(fullPath)))
      await handlers.handleOpenBrowserTab(fileUrlOf(fullPath), slashBaseName(fullPath));
    else if (isBinaryOrMediaFile(fullPath)) return await window.hostAPI.openPath(fullPath);
    else await handlers.handleFileOpened(fullPath);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: String(error) };
  }
}
