import { memo } from "react";
import Markdown, { type Components } from "react-markdown";
import { readGfm } from "../../kit";
import styles from "./ForeignMarkdown.module.css";

const PLUGINS = [readGfm];

/** Texts of skills and servers load nothing, and only their web links lead anywhere. */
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

const Foreign = memo(({ className, children }: { className: string; children?: string }) => (
  <div className={className}>
    <Markdown remarkPlugins={PLUGINS} components={COMPONENTS}>
      {children}
    </Markdown>
  </div>
));

export const SkillBodyMarkdown = (props: { children?: string }) => (
  <Foreign className={styles.body} {...props} />
);
/** Flows with the text around it. */
export const InlineMarkdown = (props: { children?: string }) => (
  <Foreign className={styles.inline} {...props} />
);
