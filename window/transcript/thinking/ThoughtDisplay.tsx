/*
 * Renders a thought as finished Markdown, with its header, if there is one, as a bold paragraph of
 * its own above the text.
 */
import { memo } from "react";
import { MarkdownContent } from "../markdown/MarkdownContent";
import { MarkdownTextSegment } from "../markdown/MarkdownTextSegment";
import styles from "./ThinkingRunBlock.module.css";

interface ThoughtDisplayProps {
  text: string;
  header?: string;
}

const thoughtMarkdown = ({ text, header = "" }: ThoughtDisplayProps): string =>
  (header.trim() ? `**${header.trim()}**\n\n` : "") + text;

export const ThoughtDisplay = memo((thought: ThoughtDisplayProps) => {
  // Whitespace counts as empty in both fields, so a blank thought leaves no empty box.
  if (!thought.header?.trim() && !thought.text.trim()) return null;
  return (
    <MarkdownContent className={styles.thought}>
      <MarkdownTextSegment text={thoughtMarkdown(thought)} finalized />
    </MarkdownContent>
  );
});
