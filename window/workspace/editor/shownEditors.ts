import { diffWordsWithSpace } from "diff";
import type { editor, IPosition } from "monaco-editor";
import { hasWord } from "../../../contract/sentences";
import { type Change, changesBetween, findReworded } from "../../../contract/textChanges";
import { type PlaceInText, setPendingReveal, takePendingReveal } from "../../files";
import { isUserWriting } from "../../kit";
import { movePlace } from "./editorPlaces";
import { isLargeText } from "./openFiles/fileTexts";
import { PATIENCE_MS } from "./openFiles/mergeTexts";

interface ShownFile {
  /** changes when the file is renamed */
  path: string;
  /** its text on disk, while the editor can show unsaved changes */
  base: string;
}

/** The editor's option to scroll without an animation. In an editor that has only just appeared, one would end early. */
const IMMEDIATE = 1;

/** The visible editors, by their file. */
const shown = new Map<ShownFile, editor.IStandaloneCodeEditor>();
const findShown = (path: string) => [...shown].find(([file]) => file.path === path);
const editorOf = (path: string) => findShown(path)?.[1];

/** Returns where a line of the file on disk is in the text that is shown. In a large text, that would take too long. */
function findLine(lineNumber: number, { base }: ShownFile, model: editor.ITextModel): number {
  if (isLargeText(model)) return lineNumber;
  const before = base.split("\n");
  const changes = changesBetween(before, model.getLinesContent(), PATIENCE_MS);
  return placeAfter({ lineNumber, column: 1 }, before, changes).lineNumber;
}

function goTo(file: ShownFile, codeEditor: editor.IStandaloneCodeEditor, place: PlaceInText): void {
  const { match, isOfPreview } = place;
  const model = codeEditor.getModel();
  // A search reads the file on disk.
  const line = match?.text && model ? findLine(place.line, file, model) : place.line;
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
  const position = { lineNumber, column: range.startColumn };
  if (isOfPreview && codeEditor.getVisibleRanges().some((visible) => visible.containsPosition(position)))
    return;
  codeEditor.setSelection(range);
  codeEditor.revealRangeInCenter(range, IMMEDIATE);
  if (!isUserWriting()) codeEditor.focus();
}

/** Scrolls to the place in the file, now or once an editor shows the file. */
export function revealPlace(path: string, place: PlaceInText): void {
  const found = findShown(path);
  if (!found) return setPendingReveal(path, place);
  takePendingReveal(path);
  goTo(...found, place);
}

/** What each editor looked like when it took over from the preview of its file. */
const firstLooks = new WeakMap<editor.IStandaloneCodeEditor, string>();
const lookOf = (codeEditor: editor.IStandaloneCodeEditor): string =>
  `${codeEditor.getScrollTop()} ${codeEditor.getPosition()}`;

/**
 * The position in the text at which the user is: at the caret, or in the middle of the view if the caret is out of
 * sight. Undefined if they came from the preview and have neither scrolled nor moved the caret since.
 */
export function placeInEditor(path: string): number | undefined {
  const codeEditor = editorOf(path);
  const model = codeEditor?.getModel();
  const caret = codeEditor?.getPosition();
  const [visible] = codeEditor?.getVisibleRanges() ?? [];
  if (!codeEditor || !model || !caret || !visible || firstLooks.get(codeEditor) === lookOf(codeEditor))
    return undefined;
  if (visible.containsPosition(caret)) return model.getOffsetAt(caret);
  return (model.getOffsetAt(visible.getStartPosition()) + model.getOffsetAt(visible.getEndPosition())) / 2;
}

export const focusShownEditor = (path: string): void => editorOf(path)?.focus();

export const pathOfEditor = (codeEditor: editor.IStandaloneCodeEditor): string | undefined =>
  [...shown].find(([, other]) => other === codeEditor)?.[0].path;

/** Returns where a place in a text is after the text has changed. */
function offsetAfter(offset: number, before: string, after: string): number {
  let place = 0;
  let left = offset;
  const parts = diffWordsWithSpace(before, after, { timeout: PATIENCE_MS }) ?? [];
  for (const [index, { added, removed, value }] of parts.entries()) {
    if (!added && value.length >= left) {
      if (!removed) return place + left;
      // If a word was replaced, whoever was at its end still is.
      const next = parts[index + 1]?.added ? parts[index + 1].value.length : 0;
      return place + (left === value.length ? next : Math.min(left, next));
    }
    if (!added) left -= value.length;
    if (!removed) place += value.length;
  }
  return Math.min(offset, after.length);
}

/** Returns where a place is after the changes to the lines of a text. */
function placeAfter({ lineNumber, column }: IPosition, before: string[], changes: Change[]): IPosition {
  let shift = 0;
  for (const { from, to, lines } of changes) {
    if (lineNumber <= from) break;
    if (lineNumber <= to) {
      const start = before.slice(from, lineNumber - 1).reduce((sum, line) => sum + line.length + 1, 0);
      const [old, now] = [before.slice(from, to), lines].map((part) => part.join("\n"));
      const rows = now.slice(0, offsetAfter(start + column - 1, old, now)).split("\n");
      return { lineNumber: from + shift + rows.length, column: (rows.at(-1) ?? "").length + 1 };
    }
    shift += lines.length - (to - from);
  }
  return { lineNumber: lineNumber + shift, column };
}

/**
 * Changes the text while the caret keeps its place in it. Its line also stays where it is on screen, or the top line if
 * the caret is out of sight. The same goes for the place to which an editor returns that shows the file later.
 */
export function holdView(
  file: ShownFile & { projectPath: string },
  model: editor.ITextModel,
  change: () => void,
): void {
  const before = model.getLinesContent();
  const findMoves = () => {
    const after = model.getLinesContent();
    const changes = changesBetween(before, after, PATIENCE_MS);
    return (position: IPosition): IPosition => {
      const { lineNumber, column } = position;
      const line = before[lineNumber - 1] ?? "";
      // Others may have added something at the end of the text. Whoever writes there goes on behind their own last line.
      if (lineNumber > 1 && lineNumber === before.length && !line) {
        const last = placeAfter({ lineNumber: lineNumber - 1, column: 1 }, before, changes).lineNumber;
        if (after[last]) return { lineNumber: last, column: after[last - 1].length + 1 };
      }
      const there = placeAfter(position, before, changes);
      if (!hasWord(line) || after[there.lineNumber - 1] === line) return there;
      // The line may have been moved, for example because a table was sorted, and also corrected.
      const added = changes.flatMap(({ lines }) => lines);
      const moved = after.includes(line) ? line : added[findReworded(line, added)];
      if (moved === undefined) return there;
      return { lineNumber: after.indexOf(moved) + 1, column: offsetAfter(column - 1, line, moved) + 1 };
    };
  };
  const codeEditor = shown.get(file);
  const [visible] = codeEditor?.getVisibleRanges() ?? [];
  if (!codeEditor || !visible) {
    change();
    return movePlace(file.projectPath, file.path, findMoves());
  }
  const carets = codeEditor.getSelections() ?? [];
  const [caret] = carets;
  const isSeen = caret && visible.containsPosition(caret.getPosition());
  const line = isSeen ? caret.positionLineNumber : visible.startLineNumber;
  const offset = codeEditor.getScrollTop() - codeEditor.getTopForLineNumber(line);
  change();
  const move = findMoves();
  codeEditor.setSelections(
    carets.map((selection) => {
      const end = move(selection.getPosition());
      const start = selection.isEmpty()
        ? end
        : move({
            lineNumber: selection.selectionStartLineNumber,
            column: selection.selectionStartColumn,
          });
      return {
        selectionStartLineNumber: start.lineNumber,
        selectionStartColumn: start.column,
        positionLineNumber: end.lineNumber,
        positionColumn: end.column,
      };
    }),
  );
  const now = move({ lineNumber: line, column: 1 }).lineNumber;
  codeEditor.setScrollTop(codeEditor.getTopForLineNumber(now) + offset);
}

/** Registers which file the editor shows, until the returned function is called. */
export function noteShownEditor(file: ShownFile, codeEditor: editor.IStandaloneCodeEditor): () => void {
  shown.set(file, codeEditor);
  const place = takePendingReveal(file.path);
  if (place) goTo(file, codeEditor, place);
  if (place?.isOfPreview) firstLooks.set(codeEditor, lookOf(codeEditor));
  else firstLooks.delete(codeEditor);
  return () => {
    if (shown.get(file) === codeEditor) shown.delete(file);
  };
}
