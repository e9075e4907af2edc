import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import {
  $getRoot,
  $getSelection,
  $isElementNode,
  $isRangeSelection,
  type LexicalEditor,
  type LexicalNode,
} from "lexical";
import { type Ref, useImperativeHandle } from "react";
import type { CodeReference } from "../../../files";
import { isText } from "../../../keyboard";
import { caretOffsetInText, placeCaret, replaceBeforeCaret, setEditorPlainText } from "../editorText";
import { CodeReferenceNode } from "../pills/pillNodes";

export interface ChatInputEditorHandle {
  focus(): void;
  focusEnd(): void;
  blur(): void;
  contains(element: Node | null): boolean;
  isCaretAtStart(): boolean;
  scrollToEnd(): void;
  insertText(text: string): void;
  /** replaces the last `length` characters before the caret; mentions are turned into pills */
  replaceBeforeCaret(length: number, text: string): void;
  getCodeReferences(): CodeReference[];
  /** mentions in the text aren't turned into pills */
  setValue(text: string, caret?: number): void;
  clear(): void;
}

export function EditorHandlePlugin({ ref }: { ref?: Ref<ChatInputEditorHandle> }): null {
  const [editor] = useLexicalComposerContext();
  useImperativeHandle(ref, () => createHandle(editor), [editor]);
  return null;
}

function createHandle(editor: LexicalEditor): ChatInputEditorHandle {
  const setValue = (text: string, caret?: number) =>
    editor.update(() => {
      setEditorPlainText(text);
      const last = $getRoot().getLastDescendant();
      if (last && caret !== undefined) placeCaret(last, caret);
    });
  /** An editor behind a dialog mustn't get the caret, or it would also get the letters typed in the dialog. */
  const isCovered = () => Boolean(editor.getRootElement()?.closest("[inert]"));
  return {
    // Lexical's `focus` only sets the caret. A page in a frame, such as an app, would keep the focus.
    focus: () => {
      const focused = document.activeElement;
      setTimeout(() => {
        const now = document.activeElement;
        // By now, the user may have gone to another text field with a shortcut.
        const hasMovedOn = now !== focused && isText(now);
        if (!isCovered() && !hasMovedOn)
          editor.focus(() => editor.getRootElement()?.focus({ preventScroll: true }));
      });
    },
    focusEnd: () => {
      if (isCovered()) return;
      editor.getRootElement()?.focus();
      editor.update(() => void $getRoot().selectEnd());
    },
    blur: () => editor.blur(),
    contains: (element) => editor.getRootElement()?.contains(element) ?? false,
    isCaretAtStart: () =>
      editor.read(() => {
        const selection = $getSelection();
        return $isRangeSelection(selection) && selection.isCollapsed() && caretOffsetInText() === 0;
      }),
    scrollToEnd: () => {
      const root = editor.getRootElement();
      if (root) root.scrollTop = root.scrollHeight;
    },
    insertText: (text) =>
      editor.update(() => {
        const selection = $getSelection();
        if ($isRangeSelection(selection)) selection.insertRawText(text);
      }),
    replaceBeforeCaret: (length, text) => editor.update(() => replaceBeforeCaret(length, text)),
    getCodeReferences: () => editor.read(() => codeReferencesIn($getRoot())),
    setValue,
    clear: () => setValue(""),
  };
}

const codeReferencesIn = (node: LexicalNode): CodeReference[] =>
  node instanceof CodeReferenceNode
    ? [node.__data]
    : $isElementNode(node)
      ? node.getChildren().flatMap(codeReferencesIn)
      : [];
