import type { editor, Selection } from "monaco-editor";
import { linesOf } from "../../../../contract/diffTexts";
import { changesBetween, countSame } from "../../../../contract/textChanges";
import { holdsText, normalized, shownText } from "./fileTexts";
import { merge, PATIENCE_MS, type TextChange } from "./mergeTexts";

/** A change by others goes below so many of the user's last steps at once. */
const MOST_STEPS = 20;
/** So much text may be merged for that, which takes some 20 ms. */
const MOST_CHARACTERS = 300_000;

/**
 * Replaces only the lines that differ, so that the caret keeps its place. The user can undo that as a step of its own,
 * which takes them to those lines.
 */
export function replaceText(model: editor.ITextModel, text: string): void {
  if (holdsText(model, text)) return;
  const [before, after] = [shownText(model), normalized(text)].map(linesOf);
  const changes = changesBetween(before, after, PATIENCE_MS);
  const edits = changes.map(({ from, to, lines }) => ({
    range: { startLineNumber: from + 1, startColumn: 1, endLineNumber: to + 1, endColumn: 1 },
    text: lines.join(""),
  }));
  // The caret goes to the end of what an undo or redo has changed in the first of these lines.
  const [{ from, to, lines }] = changes;
  const [old = "", now = ""] = [before.slice(from, to)[0], lines[0]];
  const { tail } = countSame(old.split(""), now.split(""));
  const caretIn = (line: string): Selection[] => {
    const [lineNumber, column] = [from + 1, line.length - tail + 1];
    const caret = {
      selectionStartLineNumber: lineNumber,
      selectionStartColumn: column,
      positionLineNumber: lineNumber,
      positionColumn: column,
    };
    return [caret as Selection];
  };
  model.pushStackElement();
  model.pushEditOperations(caretIn(old), edits, () => caretIn(now));
  model.pushStackElement();
}

/**
 * For each text, its versions that end with a change by others, and what has changed in the file since the user's last step: null if
 * that isn't known, or if a later version tells it.
 */
const othersChanges = new WeakMap<editor.ITextModel, Map<number, TextChange | null>>();
const lastOthersChange = (model: editor.ITextModel): TextChange | null | undefined =>
  othersChanges.get(model)?.get(model.getAlternativeVersionId());

/**
 * For each text, the version to which the last undo or redo has led, or a change by others after it. If another one is shown, the
 * user has written on, so nothing can be redone.
 */
const undoneVersions = new WeakMap<editor.ITextModel, number>();

/** Shows a change of the file by others. `merged` is the text with it, and `inFile` is what has changed in the file. */
export function showOthersChange(model: editor.ITextModel, merged: string, inFile: TextChange | null): void {
  const changes = othersChanges.get(model) ?? new Map<number, TextChange | null>();
  const version = model.getAlternativeVersionId();
  const last = changes.get(version);
  replaceText(model, merged);
  if (undoneVersions.get(model) === version) undoneVersions.set(model, model.getAlternativeVersionId());
  if (last !== undefined) changes.set(version, null);
  // If the user has saved in between, the file has also got changes of theirs.
  const both = last && last.to === inFile?.from ? { from: last.from, to: inFile.to } : null;
  othersChanges.set(model, changes.set(model.getAlternativeVersionId(), last === undefined ? inFile : both));
}

/**
 * Puts the last changes by others below the user's own steps, so that an undo takes back those first, unless the changes touch
 * what they have written. The editor forgets here which brackets it has closed itself, so this waits until an undo.
 */
export function lowerOthersChanges(model: editor.ITextModel, path: string): void {
  const merged = shownText(model);
  const inFile = lastOthersChange(model) ?? null;
  let changes = 0;
  for (; changes < MOST_STEPS && lastOthersChange(model) !== undefined; changes++) void model.undo();
  const [lowest, ...own] = undoOwnSteps(model, merged, inFile, path);
  if (own.length === 0) {
    for (; changes > 0; changes--) void model.redo();
    return;
  }
  showOthersChange(model, lowest, inFile);
  for (const text of own) replaceText(model, text);
}

/**
 * Calls `lower` before an undo that would take back a change by others. Each change by others makes the editor forget the steps
 * that were undone before, so a redo merges them into the text.
 */
export function undoOwnFirst(model: editor.ITextModel, lower: () => void, pathOf: () => string): void {
  const [undo, redo] = [model.undo.bind(model), model.redo.bind(model)];
  /** what the next redos change, the first one last */
  let undone: TextChange[] = [];
  let isLowering = false;
  model.undo = () => {
    if (isLowering || model.getValueLength() > MOST_CHARACTERS) return undo();
    if (undoneVersions.get(model) !== model.getAlternativeVersionId()) undone = [];
    const to = shownText(model);
    isLowering = true;
    if (lastOthersChange(model) !== undefined) lower();
    isLowering = false;
    if (!model.canUndo()) return;
    void undo();
    undone.push({ from: shownText(model), to });
    undoneVersions.set(model, model.getAlternativeVersionId());
  };
  model.redo = () => {
    if (isLowering || undoneVersions.get(model) !== model.getAlternativeVersionId()) return redo();
    const next = undone.pop();
    if (next && !model.canRedo()) {
      const text = merge(next.to, { from: next.from, to: shownText(model) }, pathOf());
      if (text === null) return;
      replaceText(model, text);
      // With the redo below, this takes the caret there.
      void undo();
    }
    void redo();
    undoneVersions.set(model, model.getAlternativeVersionId());
  };
}

/**
 * Undoes the user's last steps as far as the change can go below them. Returns the text after each of these steps, with the
 * change.
 */
function undoOwnSteps(
  model: editor.ITextModel,
  merged: string,
  inFile: TextChange | null,
  path: string,
): string[] {
  // Another window may have saved some of the user's own steps, so they don't count as a change by others.
  const change = { from: shownText(model), to: merged };
  const most = Math.min(MOST_STEPS, MOST_CHARACTERS / merged.length);
  let texts = [merged];
  let undone = 0;
  /** how many of these steps the change goes below */
  let passed = 0;
  while (undone < most && model.canUndo() && lastOthersChange(model) === undefined) {
    void model.undo();
    undone++;
    const before = shownText(model);
    const text = merge(before, change, path) ?? (inFile && merge(before, inFile, path));
    // A new line that is being typed in front of a changed one is a part of it until its end. These steps become one.
    if (text === null) continue;
    // The change has taken back what these steps had written. So it stays above them, and the next undo brings that back.
    if (text === before || text === texts[0]) {
      texts = [merged];
      passed = 0;
      break;
    }
    texts.unshift(text);
    passed = undone;
  }
  for (; undone > passed; undone--) void model.redo();
  return texts;
}
