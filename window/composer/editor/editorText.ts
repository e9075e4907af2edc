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

/** Functions for inside an editor's read or update. Offsets count in the text that the editor reports. */

/** How the text of two neighbouring blocks is joined. */
const BETWEEN_BLOCKS = 2;

/** Where the caret stands, or the fixed end of a selection; 0 without either. */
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

/** Mentions in the text stay text. */
export const setEditorPlainText = (text: string): void => replaceContent(plainTextNodes(text));

/** Mentions in the text become pills. */
export const setEditorTokenText = (text: string): void => replaceContent(tokensToEditorNodes(text));

/** A position in a text, or a child of any other node. */
export function placeCaret(node: LexicalNode, offset: number): void {
  if ($isTextNode(node)) {
    const at = Math.min(Math.max(offset, 0), node.getTextContentSize());
    node.select(at, at);
  } else if ($isElementNode(node)) node.select(offset, offset);
  else node.selectEnd();
}

/**
 * Puts a text in place of as many characters before the caret, which then stands behind it. Mentions in it become
 * pills.
 */
export function replaceBeforeCaret(length: number, text: string): void {
  const selection = $getSelection();
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) return;
  const { anchor } = selection;
  const node = anchor.getNode();
  if (!$isTextNode(node) || anchor.offset < length) return;
  selection.setTextNodeRange(node, anchor.offset - length, node, anchor.offset);
  selection.insertNodes(tokensToEditorNodes(text));
}
