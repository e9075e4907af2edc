/*
 * Chooses how to draw one part of a reply that isn't folded, by its type and, for tool events, by
 * how far the call has come. Texts go to ReplySegment, edits in the text to FileEditView, and tool
 * events to ToolEventItem, which separates edits from other tools and beginnings from calls. Types
 * without a view here give null.
 */
import { memo } from "react";
import type { ResponseContentItem, ToolEventContent } from "../../../contract";
import { toolCallIdOf } from "../../engine";
import { useTranslation } from "../../i18n";
import { ToolCallDisplay } from "../tools/ToolCallDisplay";
import { toToolViewModel } from "../tools/toolViewModel";
import { EditCallView } from "./EditCallView";
import { editedPathOf, editToolName, isEditCall } from "./editCalls";
import { FileEditView } from "./FileEditView";
import { PreparingEditRow } from "./PreparingEditRow";
import { ReplySegment } from "./ReplySegment";
import { useReply } from "./replyContext";
import { ToolEventView } from "./ToolEventView";

interface ReplyItemProps {
  item: ResponseContentItem;
  index: number;
  isLast: boolean;
}

/** A part of a reply that isn't folded. */
export const ReplyItem = memo((props: ReplyItemProps) => {
  const { item, index } = props;
  // ThinkingRun draws the thoughts, so they must not appear a second time here.
  if (item.type === "reasoning_block") return null;
  if (item.type === "file_edit") return <FileEditView content={item.content} />;
  if (item.type === "tool_event") return <ToolEventItem content={item.content} index={index} />;
  return item.type === "raw_text" ? <ReplySegment {...props} item={item} /> : null;
});

function ToolEventItem({ content, index }: { content: ToolEventContent; index: number }) {
  const { modelType, isLive } = useReply();
  // Without an id, the position stands in: the event at index 4 gets "persisted-tool-idx-4". The
  // views below also look up permissions by this key.
  const callKey = toolCallIdOf(content) ?? `persisted-tool-idx-${index}`;
  // A delta has no row of its own.
  if (content.eventType === "delta") return null;
  if (content.eventType !== "start")
    return isEditCall(content) ? (
      <EditCallView content={content} callKey={callKey} />
    ) : (
      <ToolEventView content={content} callKey={callKey} modelType={modelType} />
    );
  // Another tool's beginning shows its preparing row whether or not the reply is live.
  if (!isEditCall(content)) return <PreparingTool content={content} callKey={callKey} />;
  // An edit that has only begun is shown just while the reply runs. Afterwards nothing is being
  // prepared any more, so the row disappears.
  return isLive ? (
    <PreparingEditRow toolName={editToolName(content)} filepath={editedPathOf(content)} />
  ) : null;
}

function PreparingTool({ content, callKey }: { content: ToolEventContent; callKey: string }) {
  const { t } = useTranslation();
  const { modelType } = useReply();
  // An empty name must be replaced as well as a missing one, hence || and not ??.
  const name = t("chat:responseContentDisplay.preparingTool", { name: editToolName(content) || "tool" });
  return <ToolCallDisplay tool={toToolViewModel({ name }, "start", callKey)} modelType={modelType} />;
}
