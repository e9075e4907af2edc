import { memo } from "react";
import Markdown, { type Components } from "react-markdown";
import { readGfm } from "../../kit";
import styles from "./ForeignMarkdown.module.css";

const PLUGINS = [readGfm];

/** Markdown from skills and servers isn't trusted: images aren't loaded, and only web links work. */
const COMPONENTS: Components = {
  img: ({ alt }) => alt,
  a: ({ href = "", children }) =>
    /^(https?|mailto):/i.test(href) ? (
      <a href={href} target="_blank" rel="noopener noreferrer">
        {children}
      </a>
    ) : (
      children
    ),
};

/** Headings become bold text, so that they don't appear in the page's outline. */
const INLINE_COMPONENTS: Components = { ...COMPONENTS, h1: "b", h2: "b", h3: "b", h4: "b", h5: "b", h6: "b" };

const Foreign = memo(({ isInline, children }: { isInline?: boolean; children?: string }) => (
  <div className={isInline ? styles.inline : styles.body}>
    <Markdown remarkPlugins={PLUGINS} components={isInline ? INLINE_COMPONENTS : COMPONENTS}>
      {children}
    </Markdown>
  </div>
));

export const SkillBodyMarkdown = (props: { children?: string }) => <Foreign {...props} />;
/** Renders markdown as part of the surrounding line. */
export const InlineMarkdown = (props: { children?: string }) => <Foreign isInline {...props} />;
