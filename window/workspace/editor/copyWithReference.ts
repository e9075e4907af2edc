import type { editor } from "monaco-editor";
import { makeCodeReference, selectionToLineRange, setCodeReferenceDragData } from "../../files";
import { pathOfEditor } from "./shownEditors";

/** Adds the file and lines to copied code, so that it can be pasted into a chat as a reference. */
export function copyWithReference(codeEditor: editor.IStandaloneCodeEditor): void {
  const copy = (event: ClipboardEvent) => {
    // A reference names one place, so several selections are left to the editor's own copying.
    if (codeEditor.getSelections()?.length !== 1) return;
    const path = pathOfEditor(codeEditor);
    const selection = codeEditor.getSelection();
    if (!codeEditor.hasTextFocus() || !path || !selection || selection.isEmpty() || !event.clipboardData)
      return;
    const text = codeEditor.getModel()?.getValueInRange(selection) ?? "";
    const { startLine, endLine } = selectionToLineRange(selection);
    setCodeReferenceDragData(event.clipboardData, text, makeCodeReference(path, startLine, endLine));
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener("copy", copy, true);
  codeEditor.onDidDispose(() => document.removeEventListener("copy", copy, true));
}
