import { type ComponentProps, memo, type ReactElement, type ReactNode, useContext } from "react";
import Markdown, { type Components, type Options } from "react-markdown";
import { isCommandLanguage } from "../../engine";
import { i18n } from "../../i18n";
import { readGfm } from "../../kit";
import { CodeBlockBody } from "../codeBlock/CodeBlockBody";
import { InlineCode } from "../links/InlineCode";
import { MarkdownLink } from "../links/MarkdownLink";
import { ShownFileContext } from "../links/textPlace";
import { MarkdownImage } from "../media/MarkdownImage";
import { markPlaces } from "./blockPlaces";
import { DefinitionsContext, definitionsFor } from "./definitions";
import { drawHtml } from "./drawHtml";
import { keepLoneSigns, keepNumbers } from "./keepSigns";
import { readOpenCode } from "./openCode";
import { readTable } from "./readTable";
import { TextContext } from "./textContext";
import { tidyReply } from "./tidyReply";

/** A part of a text that can be parsed alone. HTML in it is drawn only if the text comes from a file. */
export const MarkdownPiece = memo(({ text: written, place }: { text: string; place?: number }) => {
  const definitions = useContext(DefinitionsContext);
  const isOfFile = useContext(ShownFileContext) !== null;
  const { isCut } = useContext(TextContext);
  const open = isCut ? readOpenCode(written) : undefined;
  if (open) return <CodeBlockBody innerCode={open.code} language={open.language} finalized={false} />;
  const text = isOfFile ? written : tidyReply(written);
  const table = readTable(text);
  if (table)
    return (
      <table dir="auto">
        {table.map((rows, place) => (
          <ParsedMarkdown
            // biome-ignore lint/suspicious/noArrayIndexKey: a table only grows at its end
            key={place}
            text={definitionsFor(rows, definitions) + rows}
            renderers={place === 0 ? WITH_HEAD : WITHOUT_HEAD}
          />
        ))}
      </table>
    );
  return <ParsedMarkdown text={definitionsFor(text, definitions) + text} isCut={isCut} place={place} />;
});

interface ParsedMarkdownProps {
  text: string;
  isCut?: boolean;
  renderers?: Components;
  /** the number of the piece in its text */
  place?: number;
}

/** Markdown that is parsed again only when its text changes. */
const ParsedMarkdown = memo(({ text, isCut, renderers = RENDERERS, place }: ParsedMarkdownProps) => {
  const isOfFile = useContext(ShownFileContext) !== null;
  const plugins = isCut ? PLUGINS : WHOLE_PLUGINS;
  return (
    <Markdown
      remarkPlugins={isOfFile && place !== undefined ? [...plugins, [markPlaces, place]] : plugins}
      remarkRehypeOptions={isOfFile ? FILE_TO_ELEMENTS : TO_ELEMENTS}
      rehypePlugins={isOfFile ? FILE_PLUGINS : undefined}
      components={renderers}
      urlTransform={keepUrl}
    >
      {text}
    </Markdown>
  );
});

/** Leaves addresses unchanged, since links and images check their own. */
const keepUrl = (url: string) => url;

interface TreeNode {
  type: string;
  children?: TreeNode[];
  data?: { hProperties?: object };
}

/** Marks a block of code at the end of the text. In an incomplete text, only that block can be unfinished. */
const markLastCode = () => (tree: TreeNode) => {
  let last: TreeNode | undefined = tree;
  while (last?.children) last = last.children.at(-1);
  if (last?.type === "code") last.data = { hProperties: { dataIsLast: true } };
};

/** Sets the direction of each block, left to right or right to left, by its own words. */
const setDirections = () => (tree: TreeNode) => {
  for (const block of tree.children ?? [])
    if (block.type !== "code") block.data = { hProperties: { ...block.data?.hProperties, dir: "auto" } };
};

const PLUGINS = [readGfm, keepNumbers, markLastCode, setDirections];
/**
 * For complete texts: a "-" or "400." with nothing after it is shown as text. While a text is still being written, words
 * may follow it.
 */
const WHOLE_PLUGINS = [keepLoneSigns, ...PLUGINS];

const FILE_PLUGINS = [drawHtml];

const FILE_TO_ELEMENTS: Options["remarkRehypeOptions"] = {
  handlers: {
    // The default handlers would number the notes of each piece from 1 and put them at the end of the piece.
    footnoteReference: (_state, { identifier }: { identifier: string }) => ({
      type: "element",
      tagName: "sup",
      properties: { dataNote: identifier },
      children: [],
    }),
    footnoteDefinition: (state, node: { identifier: string; children: unknown[] }) =>
      node.children.length > 0
        ? {
            type: "element",
            tagName: "section",
            properties: { dataNote: node.identifier },
            children: state.wrap(state.all(node as never), true),
          }
        : undefined,
  },
};

const BREAK = { type: "element" as const, tagName: "br", properties: {}, children: [] };

const TO_ELEMENTS: Options["remarkRehypeOptions"] = {
  handlers: {
    ...FILE_TO_ELEMENTS.handlers,
    // `<br>` is drawn, since a table cell has no other way to start a new line. Where the line ends anyway, it isn't
    // drawn twice.
    html: (_state, node: { value: string }, parent?: object) => {
      if (!/^<br\s*\/?>$/i.test(node.value)) return { type: "text", value: node.value };
      const { children = [] } = (parent ?? {}) as { children?: { value?: string }[] };
      const next = children[children.indexOf(node) + 1]?.value ?? "";
      return /^\s*\n/.test(next) ? undefined : BREAK;
    },
    // In the text of a file, lines are often just broken at some width. In an agent's letter or poem they count.
    text: (_state, { value }: { value: string }) =>
      value.split(/[ \t]*\n[ \t]*/).flatMap((line, place) => {
        const text = { type: "text" as const, value: line };
        return place > 0 ? [BREAK, text] : [text];
      }),
  },
};

type NoteProps = ComponentProps<"section"> & { "data-note"?: string };

const useNoteNumber = (name: string): number => useContext(DefinitionsContext).notes.indexOf(name) + 1;

function NoteMark({ "data-note": name = "" }: NoteProps) {
  return (
    <sup data-part={`mark:${name}`}>
      <MarkdownLink href={`#note:${encodeURIComponent(name)}`}>{useNoteNumber(name)}</MarkdownLink>
    </sup>
  );
}

function Note({ "data-note": name = "", children }: NoteProps) {
  return (
    <div className="markdown-note" data-part={`note:${name}`}>
      <MarkdownLink href={`#mark:${encodeURIComponent(name)}`}>{useNoteNumber(name)}</MarkdownLink>
      <div>{children}</div>
    </div>
  );
}

const RENDERERS: Components = {
  a: ({ href, title, children }) => (
    <MarkdownLink href={href} title={title}>
      {children}
    </MarkdownLink>
  ),
  img: ({ src, alt, title, width, height }) => (
    <MarkdownImage src={src} alt={alt} title={title} width={width} height={height} />
  ),
  code: ({ children }) => <InlineCode>{children}</InlineCode>,
  input: ({ checked }) => (
    <input type="checkbox" aria-label={i18n.t("chat:markdown.taskDone")} checked={checked} disabled />
  ),
  pre: ({ children }) => <FencedCode>{children}</FencedCode>,
  sup: NoteMark,
  section: Note,
};

/** For rows of a table whose `<table>` element is drawn already. */
const WITH_HEAD: Components = { ...RENDERERS, table: ({ children }) => children };
const WITHOUT_HEAD: Components = { ...WITH_HEAD, thead: () => null };

function FencedCode({ children }: { children?: ReactNode }) {
  const { isCut = false, commands, onReplaceCode } = useContext(TextContext);
  const code = (
    children as ReactElement<{ className?: string; children: ReactNode; "data-is-last"?: boolean }>
  ).props;
  const language = /language-(\S+)/.exec(code.className ?? "")?.[1] ?? "";
  return (
    <CodeBlockBody
      innerCode={String(code.children ?? "").replace(/\n$/, "")}
      language={language}
      finalized={!isCut || !code["data-is-last"]}
      commands={isCommandLanguage(language) ? commands : undefined}
      onReplaceCode={onReplaceCode}
    />
  );
}
