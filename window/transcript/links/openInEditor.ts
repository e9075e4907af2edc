import { raise } from "../../bridge";
import { fileSystemService, pathBaseName } from "../../files";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";
import type { PlaceInFile } from "./classifyMarkdownLink";

export interface OpenRequest extends PlaceInFile {
  chatId: string | null;
}

interface Failure {
  code?: string;
  reason?: string;
}

/** Opens the first of the paths that is there, a folder in the file manager, and tells the user when none is. */
export async function openInEditorOrTell(
  paths: readonly string[],
  { chatId, line, part }: OpenRequest,
): Promise<void> {
  const open = async (path: string) => {
    const answer = await window.hostAPI.ipc
      .invoke("file:open-in-editor", path, chatId ?? undefined, line, line, true)
      .catch(() => ({ success: false, code: undefined, reason: undefined }));
    if (answer.success && part) raise("vantre-show-file-part", { filePath: path, part });
    return answer;
  };
  let failure: Failure | undefined;
  for (const path of paths) {
    const answer = await open(path);
    if (answer.success) return;
    for (const page of pagesAt(path)) if ((await open(page)).success) return;
    if (answer.code === "NOT_A_FILE" && (await fileSystemService.revealInFileManager(path)).ok) return;
    failure ??= answer;
  }
  tell(paths[0], failure);
}

/** The pages that a link can mean in documentation, whose site has addresses without endings. */
const pagesAt = (path: string): string[] => {
  const name = path.replace(/[\\/]$/, "");
  return [`${name}.md`, `${name}/index.md`];
};

/** The first of the paths that exists; tells the user when none does. */
export async function findExisting(paths: readonly string[]): Promise<string | undefined> {
  for (const path of paths)
    if (await fileSystemService.getFileLastModified(path).catch(() => null)) return path;
  tell(paths[0], { code: "FILE_NOT_FOUND" });
}

function tell(path: string, failure: Failure = {}): void {
  const text = i18n.t(failureText(failure), { name: pathBaseName(path) });
  useNotificationQueueStore.getState().showTransientToast(text, "error");
}

function failureText({ code, reason }: Failure) {
  if (code === "FILE_NOT_FOUND") return "chat:markdownText.openFileFailed.notFound";
  if (reason === "outside_project") return "chat:markdownText.openFileFailed.outsideProject";
  if (reason === "no_project") return "chat:markdownText.openFileFailed.noProject";
  return "chat:markdownText.openFileFailed.generic";
}
