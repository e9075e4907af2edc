import type { ComponentProps } from "react";
import { ShownFileContext } from "../links/textPlace";
import { copyStructure } from "./copyStructure";
import "./markdownContent.css";

interface MarkdownContentProps extends ComponentProps<"div"> {
  /** the file that the text comes from; its relative links and pictures start from there */
  file?: string;
}

/** Styles the markdown inside it. */
export function MarkdownContent({ className = "", file, ...props }: MarkdownContentProps) {
  const content = <div className={`markdown-content ${className}`} onCopy={copyStructure} {...props} />;
  return file ? <ShownFileContext value={file}>{content}</ShownFileContext> : content;
}
