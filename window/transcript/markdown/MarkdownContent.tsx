import type { ComponentProps } from "react";
import { ShownFileContext } from "../links/textPlace";
import "./markdownContent.css";

interface MarkdownContentProps extends ComponentProps<"div"> {
  /** whose text this is; its links and pictures count from there */
  file?: string;
}

/** The place in which segments of markdown look as they should. */
export function MarkdownContent({ className = "", file, ...props }: MarkdownContentProps) {
  const content = <div className={`markdown-content ${className}`} {...props} />;
  return file ? <ShownFileContext value={file}>{content}</ShownFileContext> : content;
}
