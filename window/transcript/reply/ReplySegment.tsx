/*
 * Draws one text of a reply as Markdown, without its think tags. Besides the text, the Markdown
 * view gets the reply's definitions and callbacks that concern its code: whether a command has
 * been run, noting a run, and writing back a corrected diagram. The callbacks are memoized because
 * the text changes often while the reply streams.
 */
import { useContext, useMemo } from "react";
import { type ResponseContentItem, stripThinkTags } from "../../../contract";
import { toDisplayText } from "../../edits";
import { MarkdownContent } from "../markdown/MarkdownContent";
import { MarkdownTextSegment } from "../markdown/MarkdownTextSegment";
import { ModelColorLine } from "../status/ModelColorLine";
import { isSameCode } from "./codeInText";
import { ReplyDefinitionsContext, useReply } from "./replyContext";
import { noteTerminalRun, writeBackDiagramFix } from "./writeBacks";

interface ReplySegmentProps {
  item: Extract<ResponseContentItem, { type: "raw_text" }>;
  index: number;
  isLast: boolean;
}

/**
 * One shared array for all texts without commands. A new [] at each drawing would count as a
 * change and defeat the memo of the commands.
 */
const NONE: string[] = [];

export function ReplySegment({ item, index, isLast }: ReplySegmentProps) {
  const { chatId, messageId, modelType, isLive } = useReply();
  const text = stripThinkTags(toDisplayText(item.content));
  const definitions = useContext(ReplyDefinitionsContext);
  const { commandsRun = NONE } = item;
  // With a new object for each word, every block of code in the text would be drawn again.
  const commands = useMemo(
    () => ({
      // One match among the noted commands is enough, and isSameCode decides what counts as the
      // same.
      haveRun: (code: string) => commandsRun.some((command) => isSameCode(command, code)),
      noteRun: (code: string) => noteTerminalRun(chatId, messageId, code),
    }),
    [chatId, messageId, commandsRun],
  );
  const onReplaceCode = useMemo(
    () => (oldCode: string, newCode: string) => writeBackDiagramFix(chatId, messageId, oldCode, newCode),
    [chatId, messageId],
  );
  // Comes after the hooks, which have to run in the same order even when the text is blank.
  if (!text.trim()) return null;
  return (
    <ModelColorLine modelType={modelType} variant="dot">
      <MarkdownContent data-reply-text>
        <MarkdownTextSegment
          index={index}
          text={text}
          definitions={definitions}
          hasSegmentAfter={!isLast}
          revealPlaysOut
          finalized={!isLive}
          commands={commands}
          onReplaceCode={onReplaceCode}
        />
      </MarkdownContent>
    </ModelColorLine>
  );
}
