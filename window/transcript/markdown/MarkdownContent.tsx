import type { ComponentProps } from "react";
import "./markdownContent.css";

/** The place in which segments of markdown look as they should. */
export const MarkdownContent = ({ className = "", ...props }: ComponentProps<"div">) => (
  <div className={`markdown-content ${className}`} {...props} />
);
