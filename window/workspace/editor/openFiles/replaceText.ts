import type { editor, Selection } from "monaco-editor";
import { linesOf } from "../../../../contract/diffTexts";
import { changesBetween } from "../../../../contract/textChanges";
import { holdsText, normalized, shownText } from "./fileTexts";
import { merge, PATIENCE_MS, type TextChange } from "./mergeTexts";

/** A change by others goes below so many of the user's last steps. */
const MOST_STEPS = 50;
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
  const line = changes[0].from + 1;
  const caret = {
    selectionStartLineNumber: line,
    selectionStartColumn: 1,
    positionLineNumber: line,
    positionColumn: 1,
  };
  const place = [caret as Selection];
  model.pushStackElement();
  model.pushEditOperations(place, edits, () => place);
  model.pushStackElement();
}

/** For each text, its versions that end with a change by others. */
const othersVersions = new WeakMap<editor.ITextModel, Set<number>>();

/**
 * Shows a change of the file by others. An undo takes back the user's own steps first, unless the change touches what they
 * have written. `merged` is the text with the change, and `inFile` is what has changed in the file at `path`.
 */
export function takeOthersChange(
  model: editor.ITextModel,
  merged: string,
  inFile: TextChange,
  path: string,
): void {
  const versions = othersVersions.get(model) ?? new Set();
  othersVersions.set(model, versions);
  const texts =
    merged.length > MOST_CHARACTERS ? [merged] : undoOwnSteps(model, merged, versions, inFile, path);
  for (const [index, text] of texts.entries()) {
    replaceText(model, text);
    if (index === 0) versions.add(model.getAlternativeVersionId());
  }
}

/**
 * Undoes the user's last steps as far as the change can go below them. Returns the text after each of these steps, with the
 * change.
 */
function undoOwnSteps(
  model: editor.ITextModel,
  merged: string,
  versions: ReadonlySet<number>,
  inFile: TextChange,
  path: string,
): string[] {
  // Another window may have saved some of the user's own steps, so they don't count as a change by others.
  const change = { from: shownText(model), to: merged };
  const most = Math.min(MOST_STEPS, MOST_CHARACTERS / merged.length);
  let texts = [merged];
  let undone = 0;
  /** how many of these steps the change goes below */
  let passed = 0;
  while (undone < most && model.canUndo() && !versions.has(model.getAlternativeVersionId())) {
    void model.undo();
    undone++;
    const before = shownText(model);
    const text = merge(before, change, path) ?? merge(before, inFile, path);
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
