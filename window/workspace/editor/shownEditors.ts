import type { editor } from "monaco-editor";
import { type PlaceInText, setPendingReveal, takePendingReveal } from "../../files";
import { isUserWriting } from "../../kit";

/** The visible editors, by the path of their file. */
const shown = new Map<string, editor.IStandaloneCodeEditor>();

function goTo(codeEditor: editor.IStandaloneCodeEditor, { line, match }: PlaceInText): void {
  const model = codeEditor.getModel();
  const lineNumber = Math.min(Math.max(line, 1), model?.getLineCount() ?? 1);
  const text = model?.getLineContent(lineNumber) ?? "";
  // The line may have changed since the search.
  const found = match
    ? text.startsWith(match.text, match.column)
      ? match.column
      : text.indexOf(match.text)
    : -1;
  const range = {
    startLineNumber: lineNumber,
    endLineNumber: lineNumber,
    startColumn: Math.max(found, 0) + 1,
    endColumn: found < 0 ? 1 : found + (match?.text.length ?? 0) + 1,
  };
  codeEditor.setSelection(range);
  codeEditor.revealRangeInCenter(range);
  if (!isUserWriting()) codeEditor.focus();
}

/** Scrolls to the place in the file, now or once an editor shows the file. */
export function revealPlace(path: string, place: PlaceInText): void {
  const codeEditor = shown.get(path);
  if (!codeEditor) return setPendingReveal(path, place);
  takePendingReveal(path);
  goTo(codeEditor, place);
}

export const focusShownEditor = (path: string): void => shown.get(path)?.focus();

export const pathOfEditor = (codeEditor: editor.IStandaloneCodeEditor): string | undefined =>
  [...shown].find(([, other]) => other === codeEditor)?.[0];

/** Changes the text while the caret's line stays where it is on screen, or the top line if the caret is out of sight. */
export function holdView(path: string, change: () => void): void {
  const codeEditor = shown.get(path);
  const [visible] = codeEditor?.getVisibleRanges() ?? [];
  if (!codeEditor || !visible) return change();
  const caret = codeEditor.getPosition();
  const line = caret && visible.containsPosition(caret) ? caret.lineNumber : visible.startLineNumber;
  const range = { startLineNumber: line, startColumn: 1, endLineNumber: line, endColumn: 1 };
  const held = codeEditor.createDecorationsCollection([{ range, options: {} }]);
  const place = () => codeEditor.getTopForLineNumber(held.getRange(0)?.endLineNumber ?? line);
  const before = place();
  change();
  codeEditor.setScrollTop(codeEditor.getScrollTop() + place() - before);
  held.clear();
}

/** Registers which file the editor shows, until the returned function is called. */
export function noteShownEditor(path: string, codeEditor: editor.IStandaloneCodeEditor): () => void {
  shown.set(path, codeEditor);
  const place = takePendingReveal(path);
  if (place) goTo(codeEditor, place);
  return () => {
    if (shown.get(path) === codeEditor) shown.delete(path);
  };
}
