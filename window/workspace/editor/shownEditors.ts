import type { editor } from "monaco-editor";
import { setPendingRevealLine, takePendingRevealLine } from "../../files";
import { isUserWriting } from "../../kit";

/** The editors on screen, by the path of the file that each shows. */
const shown = new Map<string, editor.IStandaloneCodeEditor>();

function goToLine(codeEditor: editor.IStandaloneCodeEditor, line: number): void {
  const lineCount = codeEditor.getModel()?.getLineCount() ?? 1;
  const lineNumber = Math.min(Math.max(line, 1), lineCount);
  codeEditor.revealLineInCenter(lineNumber);
  codeEditor.setPosition({ lineNumber, column: 1 });
  if (!isUserWriting()) codeEditor.focus();
}

/** Goes to the line now, or as soon as an editor shows the file. */
export function revealLine(path: string, line: number): void {
  const codeEditor = shown.get(path);
  if (!codeEditor) return setPendingRevealLine(path, line);
  takePendingRevealLine(path);
  goToLine(codeEditor, line);
}

/** For who opens a file that is on screen already. */
export const focusShownEditor = (path: string): void => shown.get(path)?.focus();

export const pathOfEditor = (codeEditor: editor.IStandaloneCodeEditor): string | undefined =>
  [...shown].find(([, other]) => other === codeEditor)?.[0];

/** Until the returned function is called. */
export function noteShownEditor(path: string, codeEditor: editor.IStandaloneCodeEditor): () => void {
  shown.set(path, codeEditor);
  const line = takePendingRevealLine(path);
  if (line !== undefined) goToLine(codeEditor, line);
  return () => {
    if (shown.get(path) === codeEditor) shown.delete(path);
  };
}
