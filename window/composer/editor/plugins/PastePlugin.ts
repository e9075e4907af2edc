import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import {
  $createRangeSelection,
  $getSelection,
  $insertNodes,
  $isRangeSelection,
  $setSelection,
  COMMAND_PRIORITY_HIGH,
  DROP_COMMAND,
  type LexicalNode,
  PASTE_COMMAND,
  PASTE_TAG,
} from "lexical";
import { useEffect, useRef } from "react";
import { readCodeReferenceFromDrag } from "../../../files";
import { isPressed } from "../../../keyboard";
import { tokenizeMentions } from "../../../transcript";
import { CodeReferenceNode } from "../pills/pillNodes";
import { plainTextNodes, tokensToEditorNodes } from "../tokensToEditorNodes";

/** How long after its keys a paste still counts as one without pills, in ms. */
const PLAIN_PASTE_MS = 150;

interface PastePluginProps {
  /** takes what isn't for the text, and prevents the event's default then; answers the text otherwise */
  onMediaPaste(event: ClipboardEvent): string;
}

/** Mentions arrive as pills, unless the user pastes with Shift. */
export function PastePlugin({ onMediaPaste }: PastePluginProps): null {
  const [editor] = useLexicalComposerContext();
  const takeMedia = useRef(onMediaPaste);
  takeMedia.current = onMediaPaste;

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
        const text = takeMedia.current(event);
        if (event.defaultPrevented) return true;
        if (isPlain) return insert(event, () => plainTextNodes(text));
        if (tokenizeMentions(text).length > 0) return insert(event, () => tokensToEditorNodes(text));
        return false;
      },
      COMMAND_PRIORITY_HIGH,
    );
    /** Words from elsewhere go where they are let go. Files are the window's. */
    const stopDrop = editor.registerCommand(
      DROP_COMMAND,
      (event) => {
        const { dataTransfer, clientX, clientY } = event;
        const text = dataTransfer?.getData("text/plain");
        const place = document.caretRangeFromPoint(clientX, clientY);
        if (!text || !place || dataTransfer?.files.length || !editor.isEditable()) return false;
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
      stopDrop();
      stopKeys();
    };
  }, [editor]);
  return null;
}
