import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import {
  $createRangeSelection,
  $getSelection,
  $insertNodes,
  $isRangeSelection,
  $setSelection,
  COMMAND_PRIORITY_HIGH,
  DRAGSTART_COMMAND,
  DROP_COMMAND,
  type LexicalNode,
  PASTE_COMMAND,
  PASTE_TAG,
} from "lexical";
import { useEffect, useRef } from "react";
import { tokenizeMentions } from "../../../chat";
import { readCodeReferenceFromDrag } from "../../../files";
import { isPressed } from "../../../keyboard";
import { replaceBeforeCaret } from "../editorText";
import { CodeReferenceNode } from "../pills/pillNodes";
import { plainTextNodes, tokensToEditorNodes } from "../tokensToEditorNodes";

/** A paste within this many ms after Ctrl+Shift+V is inserted without pills. */
const PLAIN_PASTE_MS = 150;

/** Stands for dragged text while the editor moves it. */
const DRAGGED = "\u{E000}";

export interface PastePluginProps {
  /** either handles a paste and prevents the event's default, or returns the text to insert */
  onMediaPaste(event: ClipboardEvent): string;
  /** returns the text to insert for a drop */
  onTextDrop(data: DataTransfer): string;
}

/** Turns pasted and dropped mentions into pills. A paste with Shift stays plain text. */
export function PastePlugin(props: PastePluginProps): null {
  const [editor] = useLexicalComposerContext();
  const owner = useRef(props);
  owner.current = props;

  useEffect(() => {
    let plainUntil = 0;
    const notePlainPaste = (event: KeyboardEvent) => {
      if (isPressed(event, "Mod+Shift+V")) plainUntil = Date.now() + PLAIN_PASTE_MS;
    };

    const insert = (event: ClipboardEvent, makeNodes: () => LexicalNode[]) => {
      event.preventDefault();
      editor.update(() => void ($isRangeSelection($getSelection()) && $insertNodes(makeNodes())), {
        tag: PASTE_TAG,
      });
      return true;
    };
    const stopPaste = editor.registerCommand(
      PASTE_COMMAND,
      (event) => {
        if (!(event instanceof ClipboardEvent) || !event.clipboardData) return false;
        const isPlain = Date.now() < plainUntil;
        plainUntil = 0;
        const reference = isPlain ? null : readCodeReferenceFromDrag(event.clipboardData);
        if (reference) return insert(event, () => [new CodeReferenceNode(reference)]);
        const text = owner.current.onMediaPaste(event);
        if (event.defaultPrevented) return true;
        if (isPlain) return insert(event, () => plainTextNodes(text));
        const isGiven = text === event.clipboardData.getData("text/plain");
        if (!isGiven || tokenizeMentions(text).length > 0)
          return insert(event, () => tokensToEditorNodes(text));
        return false;
      },
      COMMAND_PRIORITY_HIGH,
    );
    const stopDrag = editor.registerCommand(
      DRAGSTART_COMMAND,
      ({ dataTransfer }) => {
        // Without this, the browser would drag the labels of pills instead of their tokens.
        dataTransfer?.setData("text/plain", $getSelection()?.getTextContent() ?? "");
        return false;
      },
      COMMAND_PRIORITY_HIGH,
    );
    /** Moves text that is dragged within this editor. Returns false if the drag started elsewhere. */
    const moveHere = (event: DragEvent, data: DataTransfer, text: string) => {
      const getData = (type: string) => (type === "text/plain" ? DRAGGED : data.getData(type));
      const { clientX, clientY } = event;
      const preventDefault = () => event.preventDefault();
      const moved = { dataTransfer: { getData }, clientX, clientY, preventDefault };
      // Lexical's own handler finds the right position, even if that shifts when the dragged text is removed.
      if (!editor.dispatchCommand(DROP_COMMAND, moved as unknown as DragEvent)) return false;
      replaceBeforeCaret(DRAGGED.length, text);
      return true;
    };
    /** Inserts dragged text where it's dropped. Dropped files are handled by the window. */
    const stopDrop = editor.registerCommand(
      DROP_COMMAND,
      (event) => {
        const { dataTransfer, clientX, clientY } = event;
        const dragged = dataTransfer?.getData("text/plain");
        const place = document.caretRangeFromPoint(clientX, clientY);
        if (!dataTransfer || !dragged || dragged === DRAGGED) return false;
        if (!place || dataTransfer.files.length || !editor.isEditable()) return false;
        const text = owner.current.onTextDrop(dataTransfer);
        if (moveHere(event, dataTransfer, text)) return true;
        event.preventDefault();
        const selection = $createRangeSelection();
        selection.applyDOMRange(place);
        $setSelection(selection);
        selection.insertNodes(tokensToEditorNodes(text));
        editor.getRootElement()?.focus();
        return true;
      },
      COMMAND_PRIORITY_HIGH,
    );
    const stopKeys = editor.registerRootListener((root, before) => {
      before?.removeEventListener("keydown", notePlainPaste, true);
      root?.addEventListener("keydown", notePlainPaste, true);
    });
    return () => {
      stopPaste();
      stopDrag();
      stopDrop();
      stopKeys();
    };
  }, [editor]);
  return null;
}
