import {
  $createParagraphNode,
  $getRoot,
  $getSelection,
  $isElementNode,
  $isRangeSelection,
  $isTextNode,
  type LexicalNode,
} from "lexical";
import { plainTextNodes, tokensToEditorNodes } from "./tokensToEditorNodes";

/**
 * These functions must run inside `editor.read` or `editor.update`. Offsets are positions in the plain text
 * that the editor reports to its parent.
 */

/** The number of line breaks between two blocks in the reported text. */
const BETWEEN_BLOCKS = 2;

/** The offset of the caret, or of the fixed end of a selection. 0 if there is neither. */
export function caretOffsetInText(): number {
  const selection = $getSelection();
  if (!$isRangeSelection(selection)) return 0;
  const { anchor } = selection;
  const node = anchor.getNode();
  const inside = $isElementNode(node)
    ? textLength(node.getChildren().slice(0, anchor.offset))
    : anchor.offset;
  return inside + textLengthBefore(node);
}

const textLength = (nodes: readonly LexicalNode[]): number =>
  nodes.reduce((length, node) => length + node.getTextContentSize(), 0);

function textLengthBefore(node: LexicalNode): number {
  const parent = node.getParent();
  if (!parent) return 0;
  const before = node.getPreviousSiblings();
  const joints = $isElementNode(node) && !node.isInline() ? before.length * BETWEEN_BLOCKS : 0;
  return textLength(before) + joints + textLengthBefore(parent);
}

function replaceContent(nodes: LexicalNode[]): void {
  $getRoot()
    .clear()
    .append($createParagraphNode().append(...nodes));
}

/** Sets the text. Mentions in it aren't turned into pills. */
export const setEditorPlainText = (text: string): void => replaceContent(plainTextNodes(text));

/** Sets the text. Mentions in it are turned into pills. */
export const setEditorTokenText = (text: string): void => replaceContent(tokensToEditorNodes(text));

/** Places the caret at a position in a text node, or before a child of any other node. */
export function placeCaret(node: LexicalNode, offset: number): void {
  if ($isTextNode(node)) {
    const at = Math.min(Math.max(offset, 0), node.getTextContentSize());
    node.select(at, at);
  } else if ($isElementNode(node)) node.select(offset, offset);
  else node.selectEnd();
}

/** Replaces the last `length` characters before the caret. Mentions in the new text are turned into pills. */
export function replaceBeforeCaret(length: number, text: string): void {
  const selection = $getSelection();
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) return;
  const { anchor } = selection;
  const node = anchor.getNode();
  if (!$isTextNode(node) || anchor.offset < length) return;
  selection.setTextNodeRange(node, anchor.offset - length, node, anchor.offset);
  selection.insertNodes(tokensToEditorNodes(text));
}
