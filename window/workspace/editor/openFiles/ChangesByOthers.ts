import type { editor } from "monaco-editor";
import { merge, shownText, type TextChange } from "./fileTexts";

/** So many changes can be taken back. Each is remembered with the whole text. */
const MOST_CHANGES = 3;

/**
 * What others have last changed in a file with unsaved text. If they take it back, for example with `git stash pop` after
 * `git stash`, the editor's text goes back as well. A merge alone couldn't tell whether the lines that return belong above or
 * below the user's unsaved ones.
 */
export class ChangesByOthers {
  private changes: { file: TextChange; shown: TextChange }[] = [];

  /** Returns the editor's text with a change of the file, or null if the user has changed the same lines. */
  merge(model: editor.ITextModel, file: TextChange): string | null {
    const text = shownText(model);
    const hasUnsaved = text !== file.from && text !== file.to;
    // If this change doesn't begin where the last one ended, the user has saved in between.
    if (!hasUnsaved || this.changes.at(-1)?.file.to !== file.from) this.changes = [];
    const first = this.changes.findIndex((change) => change.file.from === file.to);
    if (first >= 0) return takeBack(text, this.changes.splice(first)) ?? merge(text, file);
    const merged = merge(text, file);
    if (hasUnsaved && merged !== null && file.from !== file.to)
      this.changes = [...this.changes, { file, shown: { from: text, to: merged } }].slice(-MOST_CHANGES);
    return merged;
  }
}

/** Returns the text without these changes, or null if the user has since changed the same lines. */
const takeBack = (text: string, changes: { shown: TextChange }[]): string | null =>
  changes.reduceRight<string | null>(
    (left, { shown }) => (left === null ? null : merge(left, { from: shown.to, to: shown.from })),
    text,
  );
