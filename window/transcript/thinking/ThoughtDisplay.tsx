import { memo } from "react";
import { MarkdownContent } from "../markdown/MarkdownContent";
import { MarkdownTextSegment } from "../markdown/MarkdownTextSegment";
import { normalizeReasoningIndent } from "../markdown/normalizeReasoningIndent";
import styles from "./ThinkingRunBlock.module.css";

interface ThoughtDisplayProps {
  text: string;
  header?: string;
}

const thoughtMarkdown = ({ text, header = "" }: ThoughtDisplayProps): string =>
  (header.trim() ? `**${header.trim()}**\n\n` : "") + normalizeReasoningIndent(text);

/** One thought of the model. */
export const ThoughtDisplay = memo((thought: ThoughtDisplayProps) => {
  if (!thought.header?.trim() && !thought.text.trim()) return null;
  const markdown = thoughtMarkdown(thought);
  return (
    <MarkdownContent className={styles.thought}>
      <MarkdownTextSegment
        index={0}
        finalized
        segment={{ type: "text", fullContent: markdown, innerContent: markdown }}
      />
    </MarkdownContent>
  );
});
