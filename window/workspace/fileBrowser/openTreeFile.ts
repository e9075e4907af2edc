import { openPathFromPill } from "../../transcript";
import { focusShownEditor } from "../editor/shownEditors";

/** Opens a file of the project where it belongs: in the editor, or in the system's program for its kind. */
export function openTreeFile(path: string): void {
  const showText = () =>
    window.dispatchEvent(new CustomEvent("vantre-show-monaco-editor", { detail: { filePath: path } }));
  // The window can't show web pages yet, but their text.
  void openPathFromPill(path, false, null, { handleFileOpened: showText, handleOpenBrowserTab: showText });
  focusShownEditor(path);
}
