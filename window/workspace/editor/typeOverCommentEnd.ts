import type { editor } from "monaco-editor";

/**
 * The editor closes a comment that begins with "/**" itself. But unlike a bracket, it doesn't type over this end, so a comment
 * that the user closes in the same line would have two.
 */
export const typeOverCommentEnd = (codeEditor: editor.IStandaloneCodeEditor) =>
  codeEditor.onDidChangeModelContent(({ changes: [change], isUndoing, isRedoing }) => {
    if (change.text !== "/" || isUndoing || isRedoing) return;
    const { startLineNumber: line, startColumn } = change.range;
    const text = codeEditor.getModel()?.getLineContent(line) ?? "";
    const [before, after] = [text.slice(0, startColumn), text.slice(startColumn)];
    if (after !== " */" || !/\/\*\*.*\*\/$/.test(before)) return;
    const range = {
      startLineNumber: line,
      startColumn: startColumn + 1,
      endLineNumber: line,
      endColumn: text.length + 1,
    };
    queueMicrotask(() => codeEditor.executeEdits("comment", [{ range, text: "" }]));
  });
