import { raise } from "../../bridge";
import { isInlineMediaFile } from "../../files";
import { useNotificationQueueStore } from "../../notices";
import { openPathFromPill } from "../../transcript";
import { focusShownEditor } from "../editor/shownEditors";

/** Opens a file of the project where it belongs: in the editor, a browser tab or the system's own program. */
export async function openTreeFile(path: string): Promise<void> {
  focusShownEditor(path);
  const opened = await openPathFromPill(path, false, null);
  if (opened.ok) return;
  if (isInlineMediaFile(path)) raise("vantre-show-monaco-editor", { filePath: path });
  else useNotificationQueueStore.getState().showTransientError(opened.error ?? path);
}
