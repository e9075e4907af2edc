import { memo, type ReactElement, type ReactNode, useContext } from "react";
import Markdown, { type Components } from "react-markdown";
import { i18n } from "../../i18n";
import { readGfm } from "../../kit";
import { CodeBlockBody } from "../codeBlock/CodeBlockBody";
import { InlineCode } from "../links/InlineCode";
import { MarkdownLink } from "../links/MarkdownLink";
import { MarkdownImage } from "../media/MarkdownImage";
import { SegmentContext } from "./segmentContext";

/** Markdown, parsed again only when its text changes. Raw HTML in it stays text. */
export const MarkdownPiece = memo(({ text }: { text: string }) => (
  <Markdown remarkPlugins={PLUGINS} components={RENDERERS} urlTransform={keepUrl}>
    {text}
  </Markdown>
));

const PLUGINS = [readGfm];
/** Links and images judge their addresses themselves. */
const keepUrl = (url: string) => url;

const RENDERERS: Components = {
  a: ({ href, title, children }) => (
    <MarkdownLink href={href} title={title}>
      {children}
    </MarkdownLink>
  ),
  img: ({ src, alt, title }) => <MarkdownImage src={src} alt={alt} title={title} />,
  code: ({ children }) => <InlineCode>{children}</InlineCode>,
  input: ({ checked }) => (
    <input type="checkbox" aria-label={i18n.t("chat:markdown.taskDone")} checked={checked} disabled />
  ),
  pre: ({ children }) => <FencedCode>{children}</FencedCode>,
};

function FencedCode({ children }: { children?: ReactNode }) {
  const segment = useContext(SegmentContext);
  const { className = "", children: code } = (
    children as ReactElement<{ className?: string; children: ReactNode }>
  ).props;
  const text = String(code ?? "").replace(/\n$/, "");
  const isWrapped = text.length >= 6 && text.startsWith("```") && text.endsWith("```");
  return (
    <CodeBlockBody
      {...segment}
      innerCode={isWrapped ? text.slice(3, -3) : text}
      language={/language-(\w+)/.exec(className)?.[1] ?? ""}
    />
  );
}
