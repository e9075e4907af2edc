/*
 * Renders a documentation page from Markdown and takes charge of its links. Addresses pass
 * unchanged to DocsAnchor, where readDocsLink sorts them: unsafe ones become plain text, external
 * ones open in a new tab, and pages go to onNavigate.
 */
import type { ReactNode } from "react";
import Markdown from "react-markdown";
import { readGfm } from "../../kit";
import { readDocsLink } from "./readDocsLink";
import styles from "./VantreDocsMarkdown.module.css";

interface DocsMarkdownProps {
  content: string;
  onNavigate: (name: string) => void;
}

export const VantreDocsMarkdown = ({ content, onNavigate }: DocsMarkdownProps) => (
  <div className={styles.page}>
    <Markdown
      remarkPlugins={[readGfm]}
      // HTML comments in the pages aren't meant for the user.
      skipHtml
      // Links are checked when they are rendered, in `a` below.
      urlTransform={(url) => url}
      components={{
        a: ({ href = "", children }) => (
          <DocsAnchor href={href} onNavigate={onNavigate}>
            {children}
          </DocsAnchor>
        ),
        // Shows the alternative text in place of an image, so a page loads no pictures.
        img: ({ alt }) => alt,
      }}
    >
      {content}
    </Markdown>
  </div>
);

interface DocsAnchorProps {
  href: string;
  children: ReactNode;
  onNavigate: (name: string) => void;
}

function DocsAnchor({ href, children, onNavigate }: DocsAnchorProps) {
  const link = readDocsLink(href);
  if (link.kind === "unsafe") return <span className={styles.unsafe}>{children}</span>;
  if (link.kind === "external")
    return (
      <a href={link.href} target="_blank" rel="noopener noreferrer">
        {children}
      </a>
    );
  return (
    <a
      href={link.name}
      onClick={(event) => {
        // Without this the browser would follow the page name as an address and leave the window's
        // page.
        event.preventDefault();
        onNavigate(link.name);
      }}
    >
      {children}
    </a>
  );
}
