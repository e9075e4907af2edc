import { useMemo } from "react";
import type { ResponseContentItem } from "../../../contract";
import { toDisplayText } from "../../edits";
import { stripThinkTags } from "../../engine";
import { MarkdownContent } from "../markdown/MarkdownContent";
import { MarkdownTextSegment, type TextSegment } from "../markdown/MarkdownTextSegment";
import { normalizeReasoningIndent } from "../markdown/normalizeReasoningIndent";
import { ModelColorLine } from "../status/ModelColorLine";
import { useReply } from "./replyContext";
import { noteTerminalRun, writeBackDiagramFix } from "./writeBacks";

interface ReplySegmentProps {
  item: ResponseContentItem;
  index: number;
  storedIndex?: number;
  isLast: boolean;
}

const fenced = (language: string, code: string) => `\`\`\`${language}\n${code}\n\`\`\``;

function toSegment(item: ResponseContentItem): TextSegment {
  if (item.type === "code_block") {
    const { language, text } = item.content;
    return { type: "code", fullContent: fenced(language ?? "", text), innerContent: text };
  }
  if (item.type === "terminal_command") {
    const { text } = item.content;
    return { type: "terminal", fullContent: fenced("terminal", text), innerContent: text };
  }
  const text =
    item.type === "raw_text" ? normalizeReasoningIndent(stripThinkTags(toDisplayText(item.content))) : "";
  return { type: "text", fullContent: text, innerContent: text };
}

/** Text or code of a reply. */
export function ReplySegment({ item, index, storedIndex = -1, isLast }: ReplySegmentProps) {
  const { chatId, messageId, modelType, isLive } = useReply();
  const segment = toSegment(item);
  // With new ones, every block of code in the text would be drawn again for each word that is added.
  const writeBacks = useMemo(
    () => ({
      setTerminalCommandExecuted: () => noteTerminalRun(chatId, messageId, storedIndex),
      onReplaceCode: (oldCode: string, newCode: string) =>
        writeBackDiagramFix(chatId, messageId, storedIndex, oldCode, newCode),
    }),
    [chatId, messageId, storedIndex],
  );
  if (segment.type === "text" && !(segment.fullContent as string).trim()) return null;
  return (
    <ModelColorLine modelType={modelType} variant="dot">
      <MarkdownContent>
        <MarkdownTextSegment
          index={index}
          segment={segment}
          hasSegmentAfter={!isLast}
          revealPlaysOut
          finalized={!isLive}
          hasTerminalCommandExecuted={item.type === "terminal_command" && item.content.hasRun}
          {...writeBacks}
        />
      </MarkdownContent>
    </ModelColorLine>
  );
}
