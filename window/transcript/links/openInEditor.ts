import { pathBaseName } from "../../files";
import { i18n } from "../../i18n";
import { useNotificationQueueStore } from "../../notices";

export interface OpenRequest {
  chatId: string | null;
  line?: number;
}

const invokeOpen = (path: string, { chatId, line }: OpenRequest) =>
  window.hostAPI.ipc.invoke("file:open-in-editor", path, chatId ?? undefined, line, line, true);

export const openInEditor = (path: string, request: OpenRequest): void =>
  void invokeOpen(path, request).catch(() => {});

/** Tells the user when the file can't be opened. */
export async function openInEditorOrTell(path: string, request: OpenRequest): Promise<void> {
  const answer = await invokeOpen(path, request).catch(() => ({
    success: false,
    code: undefined,
    reason: undefined,
  }));
  if (answer.success) return;
  const text = i18n.t(failureText(answer), { name: pathBaseName(path) });
  useNotificationQueueStore.getState().showTransientToast(text, "error");
}

function failureText({ code, reason }: { code?: string; reason?: string }) {
  if (code === "FILE_NOT_FOUND") return "chat:markdownText.openFileFailed.notFound";
  if (reason === "outside_project") return "chat:markdownText.openFileFailed.outsideProject";
  if (reason === "no_project") return "chat:markdownText.openFileFailed.noProject";
  return "chat:markdownText.openFileFailed.generic";
}
