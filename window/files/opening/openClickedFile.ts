import { raise } from "../../bridge";
import { fileUrlOf } from "../../core";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import {
  BROWSER_VIEWABLE_EXTENSIONS,
  fileExtensionOf,
  HTML_EXTENSIONS,
  isBinaryOrMediaFile,
  isInlineMediaFile,
  isWrittenAsText,
} from "../fileKinds/fileKinds";
import { pathBaseName } from "../paths/relativePaths";
import * as fileSystemService from "../service/fileSystemService";

/** The place in a file that a link leads to: a line, or the heading with this anchor. */
export interface PlaceInFile {
  line?: number;
  part?: string;
}

export interface ClickedFile extends PlaceInFile {
  isFolder?: boolean;
  /** the chat that mentions the file */
  chatId?: string | null;
  /** the click was in a text that the user is reading */
  isInText?: boolean;
  /** the user wants to see the file's text, as after a search */
  wantsText?: boolean;
  /** closes what covers the tabs before a tab shows the file */
  uncoverTabs?(): void;
  /** shows why nothing was opened; by default as a short notice */
  tell?(text: string): void;
}

type FileProgram = "installer" | "browser" | "system" | "editor" | "fileManager";

/**
 * The program that opens a file. From within a text, more kinds open in the window, so that the user can continue
 * reading.
 */
export function programFor(path: string, request: ClickedFile = {}): FileProgram {
  const { isFolder, isInText, wantsText, line, part } = request;
  if (isFolder) return "fileManager";
  const extension = fileExtensionOf(path);
  if (extension === "vtr") return "installer";
  if ((wantsText || line || part) && isWrittenAsText(path)) return "editor";
  if (HTML_EXTENSIONS.has(extension) || (isInText && BROWSER_VIEWABLE_EXTENSIONS.has(extension)))
    return "browser";
  return isBinaryOrMediaFile(path) ? "system" : "editor";
}

/**
 * Opens a clicked file; all views use this function. Of several paths, the first existing one is opened. Folders open
 * in the system's file manager.
 */
export async function openClickedFile(
  clicked: string | readonly string[],
  request: ClickedFile = {},
): Promise<void> {
  const paths = [clicked].flat();
  const program = programFor(paths[0], request);
  const failure =
    program === "editor" ? await openInEditor(paths, request) : await openElsewhere(paths, program, request);
  if (!failure) return;
  const text = i18n.t(`chat:markdownText.openFileFailed.${failure}`, { name: pathBaseName(paths[0]) });
  (request.tell ?? showNotice)(text);
}

/** Opens a file in the system's program, even if the window could show it, for example for printing. */
export async function openOutside(path: string): Promise<void> {
  if (await openWithSystem(path)) return;
  showNotice(i18n.t("chat:markdownText.openFileFailed.noProgram", { name: pathBaseName(path) }));
}

type Failure = "notFound" | "outsideProject" | "noProject" | "noProgram" | "generic";

const showNotice = (text: string) => useNotificationQueueStore.getState().showTransientToast(text, "error");

const DOUBLE_CLICK_MS = 500;
let latest = { path: "", at: 0 };

async function openElsewhere(
  paths: readonly string[],
  program: Exclude<FileProgram, "editor">,
  { chatId, uncoverTabs }: ClickedFile,
): Promise<Failure | undefined> {
  const path = await window.hostAPI.ipc
    .invoke("find-file", [...paths], chatId ?? undefined)
    .catch(() => null);
  if (!path) return "notFound";
  if (program === "installer") raise("vantre-install-app", { path });
  else if (program === "browser") {
    uncoverTabs?.();
    const isAlone = uncoverTabs !== undefined;
    raise("vantre-open-browser-tab", { url: fileUrlOf(path), title: pathBaseName(path), isAlone });
  } else if (program === "fileManager") {
    if (!(await fileSystemService.revealInFileManager(path)).ok) return "generic";
  } else if (!(await openWithSystem(path))) {
    if (!isInlineMediaFile(path) && !isWrittenAsText(path)) return "noProgram";
    uncoverTabs?.();
    raise("vantre-show-monaco-editor", { filePath: path });
  }
}

/** Ignores the second click of a double-click, so that the file isn't opened twice. */
async function openWithSystem(path: string): Promise<boolean> {
  const isDoubleClick = path === latest.path && Date.now() - latest.at < DOUBLE_CLICK_MS;
  latest = { path, at: Date.now() };
  return isDoubleClick || (await fileSystemService.openWithDefaultApp(path)).ok;
}

async function openInEditor(paths: readonly string[], request: ClickedFile): Promise<Failure | undefined> {
  const { chatId, line, part, uncoverTabs } = request;
  const open = async (filePath: string) => {
    const answer = await window.hostAPI.ipc
      .invoke("file:open-in-editor", filePath, chatId ?? undefined, line, line, true)
      .catch(() => ({ success: false, code: undefined, reason: undefined }));
    if (answer.success) uncoverTabs?.();
    if (answer.success && part) raise("vantre-show-file-part", { filePath, part });
    return answer;
  };
  let failure: Failure | undefined;
  for (const path of paths) {
    const answer = await open(path);
    if (answer.success) return undefined;
    if (answer.code === "NOT_TEXT") return openElsewhere([path], "system", request);
    for (const page of pagesAt(path)) if ((await open(page)).success) return undefined;
    if (answer.code === "NOT_A_FILE" && (await fileSystemService.revealInFileManager(path)).ok)
      return undefined;
    failure ??= whyNot(answer);
  }
  return failure;
}

/** The files that a documentation link without an extension can mean. */
const pagesAt = (path: string): string[] => {
  const name = path.replace(/[\\/]$/, "");
  return [`${name}.md`, `${name}/index.md`];
};

function whyNot({ code, reason }: { code?: string; reason?: string }): Failure {
  if (code === "FILE_NOT_FOUND") return "notFound";
  if (reason === "outside_project") return "outsideProject";
  return reason === "no_project" ? "noProject" : "generic";
}
