import type { editor } from "monaco-editor";
import { type PlaceInText, setPendingReveal, takePendingReveal } from "../../files";
import { isUserWriting } from "../../kit";

interface ShownFile {
  /** changes when the file is renamed */
  path: string;
}

/** The visible editors, by their file. */
const shown = new Map<ShownFile, editor.IStandaloneCodeEditor>();
const editorOf = (path: string) => [...shown].find(([file]) => file.path === path)?.[1];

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
  const codeEditor = editorOf(path);
  if (!codeEditor) return setPendingReveal(path, place);
  takePendingReveal(path);
  goTo(codeEditor, place);
}

export const focusShownEditor = (path: string): void => editorOf(path)?.focus();

export const pathOfEditor = (codeEditor: editor.IStandaloneCodeEditor): string | undefined =>
  [...shown].find(([, other]) => other === codeEditor)?.[0].path;

/** Changes the text while the caret's line stays where it is on screen, or the top line if the caret is out of sight. */
export function holdView(file: ShownFile, change: () => void): void {
  const codeEditor = shown.get(file);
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
export function noteShownEditor(file: ShownFile, codeEditor: editor.IStandaloneCodeEditor): () => void {
  shown.set(file, codeEditor);
  const place = takePendingReveal(file.path);
  if (place) goTo(codeEditor, place);
  return () => {
    if (shown.get(file) === codeEditor) shown.delete(file);
  };
}
