import { isInlineMediaFile } from "../../files";
import { useNotificationQueueStore } from "../../notices";
import { openPathFromPill } from "../../transcript";
import { focusShownEditor } from "../editor/shownEditors";

/** Opens a file of the project where it belongs: in the editor, or in the system's program for its kind. */
export async function openTreeFile(path: string): Promise<void> {
  const show = () =>
    window.dispatchEvent(new CustomEvent("vantre-show-monaco-editor", { detail: { filePath: path } }));
  focusShownEditor(path);
  // The window can't show web pages yet, but their text.
  const opened = await openPathFromPill(path, false, null, {
    handleFileOpened: show,
    handleOpenBrowserTab: show,
  });
  if (opened.ok) return;
  if (isInlineMediaFile(path)) show();
  else useNotificationQueueStore.getState().showTransientError(opened.error ?? path);
}
