/*
 * Handles the caret around pills, which it can't enter like text. For a plain left or right arrow,
 * it looks up the node beside the caret and, if that is a pill, selects the position on the pill's
 * other side in the parent. Any other case is left to the handlers that follow. After a click, it
 * moves the caret to the end of the content if the browser's selection isn't in the editor.
 */
import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import {
  $getRoot,
  $getSelection,
  $isElementNode,
  $isRangeSelection,
  CLICK_COMMAND,
  COMMAND_PRIORITY_HIGH,
  KEY_ARROW_LEFT_COMMAND,
  KEY_ARROW_RIGHT_COMMAND,
  type LexicalNode,
} from "lexical";
import { useEffect } from "react";
import { isPillNode } from "../pills/PillNode";

/** Lets an arrow key move the caret across a whole pill, and a click on a pill set the caret. */
export function PillCaretPlugin(): null {
  const [editor] = useLexicalComposerContext();
  useEffect(() => {
    const stepOver = (isLeft: boolean) => (event: KeyboardEvent) => {
      // With a modifier, arrows extend the selection or jump by more than a step, so these keys
      // keep their usual effect.
      if (event.shiftKey || event.altKey || event.metaKey || event.ctrlKey) return false;
      const pill = nodeBesideCaret(isLeft);
      const parent = pill?.getParent();
      if (!pill || !parent || !isPillNode(pill)) return false;
      event.preventDefault();
      // Offsets in an element count its children. For a pill at index 1, left gives 1, just before
      // it, and right gives 2, just after it.
      const at = pill.getIndexWithinParent() + (isLeft ? 0 : 1);
      parent.select(at, at);
      return true;
    };
    // A click on a pill focuses the editor but sets no caret, so typed letters would be lost.
    const placeLostCaret = () => {
      // This is the browser's own selection, not Lexical's `$getSelection`. With no selection at
      // all, `contains(null)` is false, so the caret is placed too.
      const caret = getSelection()?.anchorNode ?? null;
      if (!editor.getRootElement()?.contains(caret)) $getRoot().selectEnd();
      return false;
    };
    const stops = [
      editor.registerCommand(CLICK_COMMAND, placeLostCaret, COMMAND_PRIORITY_HIGH),
      editor.registerCommand(KEY_ARROW_LEFT_COMMAND, stepOver(true), COMMAND_PRIORITY_HIGH),
      editor.registerCommand(KEY_ARROW_RIGHT_COMMAND, stepOver(false), COMMAND_PRIORITY_HIGH),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [editor]);
  return null;
}

function nodeBesideCaret(isLeft: boolean): LexicalNode | null {
  const selection = $getSelection();
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) return null;
  const { offset } = selection.anchor;
  const node = selection.anchor.getNode();
  // With three children and offset 2, left finds child 1 and right finds child 2. At either end of
  // the element there is no such child, and the result is null.
  if ($isElementNode(node)) return node.getChildAtIndex(isLeft ? offset - 1 : offset);
  // Inside a text, a neighbour counts only once the caret is at that edge. Elsewhere the arrow
  // just moves through the letters.
  if (offset !== (isLeft ? 0 : node.getTextContentSize())) return null;
  return isLeft ? node.getPreviousSibling() : node.getNextSibling();
}
