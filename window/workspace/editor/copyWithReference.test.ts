// @vitest-environment happy-dom
import type { editor } from "monaco-editor";
import { expect, test, vi } from "vitest";
import { copyWithReference } from "./copyWithReference";
import { noteShownEditor } from "./shownEditors";

const file = { path: "/p/a.ts", base: "abc" };

// With one selection the event is taken over. With two, the handler returns early and leaves it
// alone.
test.each([
  [1, true],
  [2, false],
])("of %i selections, takes over the copying: %s", (count, isTaken) => {
  // Columns 1 to 4 cover "abc", since the end column is the one after the last letter.
  const selection = {
    startLineNumber: 1,
    startColumn: 1,
    endLineNumber: 1,
    endColumn: 4,
    isEmpty: () => false,
  };
  const codeEditor = {
    getSelection: () => selection,
    getSelections: () => Array(count).fill(selection),
    hasTextFocus: () => true,
    getModel: () => ({ getValueInRange: () => "abc" }),
    onDidDispose: vi.fn(),
  } as unknown as editor.IStandaloneCodeEditor;
  // The copying looks up the path by the editor, so the editor must be noted before the event
  // comes.
  noteShownEditor(file, codeEditor);
  copyWithReference(codeEditor);
  // If it weren't cancelable, `preventDefault` would do nothing and `defaultPrevented` would stay
  // false.
  const copy = new ClipboardEvent("copy", { clipboardData: new DataTransfer(), cancelable: true });
  document.dispatchEvent(copy);
  expect(copy.defaultPrevented).toBe(isTaken);
});
