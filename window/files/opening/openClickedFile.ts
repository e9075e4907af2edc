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

/** Where in its file a link leads: to a line, or to a part by the name that its heading has in links. */
export interface PlaceInFile {
  line?: number;
  part?: string;
}

export interface ClickedFile extends PlaceInFile {
  isFolder?: boolean;
  /** the chat that named the file */
  chatId?: string | null;
  /** its name stands in a text that somebody reads */
  isInText?: boolean;
  /** the user looks for the file's words, as a search does */
  wantsText?: boolean;
  /** takes away what covers the tabs, before one of them shows the file */
  uncoverTabs?(): void;
  /** tells the user why nothing opened; by default in a short notice */
  tell?(text: string): void;
}

type FileProgram = "installer" | "browser" | "system" | "editor" | "fileManager";

/** What a file is made for. Beside a text the browser shows more kinds, so that a look doesn't end the reading. */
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
 * Every click on a file's name ends here, wherever the name stands. Of several paths the first that exists is meant;
 * a folder opens in the file manager.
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

/** Opens a file in the system's program, also one that the window shows itself: there it can be printed, for example. */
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
  { uncoverTabs }: ClickedFile,
): Promise<Failure | undefined> {
  const path = await window.hostAPI.ipc.invoke("find-file", [...paths]).catch(() => null);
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

/** Opens the file only once when somebody clicks twice, as many people do to open anything. */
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

/** The pages that a link can mean in documentation, whose site has addresses without endings. */
const pagesAt = (path: string): string[] => {
  const name = path.replace(/[\\/]$/, "");
  return [`${name}.md`, `${name}/index.md`];
};

function whyNot({ code, reason }: { code?: string; reason?: string }): Failure {
  if (code === "FILE_NOT_FOUND") return "notFound";
  if (reason === "outside_project") return "outsideProject";
  return reason === "no_project" ? "noProject" : "generic";
}
