/*
 * Defines the kinds of pills the editor can hold. Each kind says how its data becomes a token in
 * the plain text, how it's read back from a stored draft, and how it's drawn. Drafts store the
 * type names and data fields, so renaming either makes older drafts unreadable or incomplete. The
 * views take their data from the node, and ask Lexical by node key whether they are selected.
 */
import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import { useLexicalNodeSelection } from "@lexical/react/useLexicalNodeSelection";
import { $getNodeByKey } from "lexical";
import type { SyntheticEvent } from "react";
import { raise } from "../../../bridge";
import {
  buildMcpToken,
  buildMentionToken,
  buildTerminalToken,
  type CommitRef,
  commitRefLabel,
  commitRefTitle,
  createCommitRef,
  serializeCommitToken,
} from "../../../chat";
import {
  type CodeReference,
  codeReferenceLabel,
  codeReferenceToken,
  makeCodeReference,
  openClickedFile,
} from "../../../files";
import { MentionPill } from "../../../transcript";
import { useComposer } from "../../chatInput/composerContext";
import { usePromptField } from "../../chatInput/promptFields";
import { definePill, type PillViewProps } from "./PillNode";

/** Opens the mentioned thing on a double click, without the editor noticing. */
const opens = (open: () => void) => (event: SyntheticEvent) => {
  event.preventDefault();
  event.stopPropagation();
  open();
};

export const CodeReferenceNode = definePill<CodeReference>({
  type: "code-reference",
  toToken: codeReferenceToken,
  // Only the path and the lines are taken from the draft. The other fields, such as displayName,
  // come from makeCodeReference.
  read: ({ absPath, startLine, endLine }) => makeCodeReference(absPath, startLine, endLine),
  View: ({ data, nodeKey }) => {
    const [isSelected] = useLexicalNodeSelection(nodeKey);
    const { absPath: filePath, startLine, endLine, displayName } = data;
    // The event carries the path as filePath, not under the node's own name absPath.
    const detail = { filePath, startLine, endLine };
    return (
      <MentionPill
        inline
        variant="coderef"
        label={codeReferenceLabel(data)}
        iconName={displayName}
        title={filePath}
        selected={isSelected}
        dataAttr="data-code-reference"
        onDoubleClick={opens(() => raise("vantre-show-monaco-editor", detail))}
      />
    );
  },
});

export const CommitReferenceNode = definePill<CommitRef>({
  type: "commit-reference",
  toToken: serializeCommitToken,
  // The arguments are matched by position, so their order has to stay that of createCommitRef.
  read: ({ sha, shortSha, branch, subject, repo }) => createCommitRef(sha, shortSha, branch, subject, repo),
  View: ({ data, nodeKey }) => {
    const [isSelected] = useLexicalNodeSelection(nodeKey);
    return (
      <MentionPill
        inline
        variant="coderef"
        label={commitRefLabel(data)}
        title={commitRefTitle(data)}
        selected={isSelected}
        dataAttr="data-commit-reference"
      />
    );
  },
});

/**
 * Holds no path, so neither do the token and the draft.
 */
interface FileMention {
  kind: "file" | "folder";
  displayName: string;
}

function FileMentionPill({ data: { kind, displayName }, nodeKey }: PillViewProps<FileMention>) {
  const [isSelected] = useLexicalNodeSelection(nodeKey);
  // Looks up the path by kind and name among the chat's file mentions. Without a match, the
  // tooltip shows the name and a double click opens nothing.
  const path = usePromptField(useComposer().chatId, "fileMentionContexts").find(
    (context) => context.kind === kind && context.displayName === displayName,
  )?.path;
  return (
    <MentionPill
      inline
      variant={kind}
      label={displayName}
      iconName={displayName}
      title={path ?? displayName}
      selected={isSelected}
      onDoubleClick={
        path ? opens(() => void openClickedFile(path, { isFolder: kind === "folder" })) : undefined
      }
    />
  );
}

export const FileMentionNode = definePill<FileMention>({
  type: "file-mention",
  toToken: ({ kind, displayName }) => buildMentionToken(kind, displayName),
  // A stored node also has Lexical's own fields, such as type and version. Copying just these two
  // keeps the others out of the data, which exportJSON spreads over the fresh values.
  read: ({ kind, displayName }) => ({ kind, displayName }),
  View: FileMentionPill,
});

interface McpResource {
  name: string;
  serverName: string;
  uri: string;
}

export const McpResourceNode = definePill<McpResource>({
  type: "mcp-resource",
  toToken: ({ name, serverName, uri }) => buildMcpToken(name, serverName, uri),
  read: ({ name, serverName, uri }) => ({ name, serverName, uri }),
  // The tooltip joins server and URI, which tells apart resources that share a name.
  View: ({ data: { name, serverName, uri }, nodeKey }) => {
    const [isSelected] = useLexicalNodeSelection(nodeKey);
    return (
      <MentionPill
        inline
        variant="mcp"
        label={name}
        badge={serverName}
        title={`${serverName}::${uri}`}
        selected={isSelected}
      />
    );
  },
});

/**
 * The id appears only in the token and the draft. The pill shows just the label.
 */
interface TerminalMention {
  captureId: string;
  label: string;
}

/**
 * Unlike the other pills, this one has a button to remove it. Lexical allows changes only inside
 * an update, and the node is looked up by key there because it may be gone by then.
 */
function TerminalCapturePill({ data: { label }, nodeKey }: PillViewProps<TerminalMention>) {
  const [editor] = useLexicalComposerContext();
  const [isSelected] = useLexicalNodeSelection(nodeKey);
  return (
    <MentionPill
      inline
      variant="terminal"
      label={label}
      title={label}
      selected={isSelected}
      onRemove={() => editor.update(() => $getNodeByKey(nodeKey)?.remove())}
    />
  );
}

export const TerminalCaptureNode = definePill<TerminalMention>({
  type: "terminal-capture",
  toToken: ({ captureId, label }) => buildTerminalToken(captureId, label),
  read: ({ captureId, label }) => ({ captureId, label }),
  View: TerminalCapturePill,
});

/**
 * The editor registers these classes when it's created. A new kind of pill has to be added here,
 * or Lexical throws an error when one is inserted or loaded from a draft.
 */
export const PILL_NODES = [
  CodeReferenceNode,
  CommitReferenceNode,
  FileMentionNode,
  McpResourceNode,
  TerminalCaptureNode,
];
