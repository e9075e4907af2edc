/*
 * Turns message text into Lexical nodes: the text is split into plain parts and mentions, and each
 * part becomes text with line breaks or a single pill. Both exported functions create nodes, so
 * they must run inside an editor update.
 */
import { $createLineBreakNode, $createTextNode, type LexicalNode } from "lexical";
import { type MentionPart, splitMentionTokens } from "../../chat";
import {
  CodeReferenceNode,
  CommitReferenceNode,
  FileMentionNode,
  McpResourceNode,
  TerminalCaptureNode,
} from "./pills/pillNodes";

/** Converts a text to editor nodes, with a pill for each mention. */
export const tokensToEditorNodes = (text: string): LexicalNode[] => splitMentionTokens(text).flatMap(toNodes);

function toNodes(part: MentionPart): LexicalNode | LexicalNode[] {
  switch (part.type) {
    case "text":
      return plainTextNodes(part.value);
    case "coderef":
      return new CodeReferenceNode(part.ref);
    case "commit":
      return new CommitReferenceNode(part.ref);
    case "terminal":
      return new TerminalCaptureNode({ captureId: part.captureId, label: part.label });
    case "mcp":
      return new McpResourceNode({ name: part.name, serverName: part.serverName, uri: part.uri });
    // Takes the parts that no case above names; their own `kind` goes into the pill.
    default:
      return new FileMentionNode({ kind: part.kind, displayName: part.displayName });
  }
}

/**
 * Makes no node for an empty line, only the break before it: "a\n\nb" gives a, break, break, b,
 * and an empty text gives an empty list.
 */
export const plainTextNodes = (text: string): LexicalNode[] =>
  text
    .split(/\r?\n/)
    .flatMap((line, index) => [
      ...(index > 0 ? [$createLineBreakNode()] : []),
      ...(line ? [$createTextNode(line)] : []),
    ]);
