import type { ChatMessage, ResponseContentItem } from "../../../../contract";
import { summarizeToolArgs } from "../../../../contract";
import { editLabel } from "../../prompt/text/editLabel";
import { fullFileEdit, getChatTextContent, renderPlainSegment } from "../../prompt/text/messageText";
import type { BranchSelections } from "../../prompt/types";
import type { ToolCallClassification } from "../../tools/ToolCallClassifier";
import { truncateMiddle } from "../../tools/truncateMiddle";
import { unmadeEditsIn } from "../../tools/unmadeEdits";

/** What a summariser reads of a chat. Of tool calls it gets one line each, never their results. */

const LONGEST_PROSE = 4000;

/** Empty for tool calls. Given the reply's id, it's condensed. */
export function segmentToSummaryText(segment: ResponseContentItem, replyId?: string): string {
  switch (segment.type) {
    case "raw_text":
      return replyId ? truncateMiddle(segment.content, LONGEST_PROSE) : segment.content;
    case "file_edit":
      return replyId ? editLabel(replyId, segment.content) : fullFileEdit(segment.content);
    default:
      return renderPlainSegment(segment);
  }
}

export const describeCall = (toolName: string | undefined, args: unknown): string =>
  `[${toolName || "unknown"}: ${summarizeToolArgs(toolName || "unknown", args ?? {})}]`;

export const formatUserForSummary = (message: ChatMessage, selections?: BranchSelections): string =>
  `[User]: ${getChatTextContent(message, selections)}`;

export const formatAssistantForSummary = (message: ChatMessage): string =>
  `[Assistant]: ${getChatTextContent(message)}`;

/** Calls that only looked around are told in their shortest form. */
export function formatAssistantToolsForSummary(
  segments: readonly ResponseContentItem[],
  classification: ReadonlyMap<string, ToolCallClassification>,
): string {
  const isUnmade = unmadeEditsIn(segments);
  const lines = segments.map((segment) => {
    if (isUnmade(segment)) return "";
    if (segment.type !== "tool_event") return segmentToSummaryText(segment);
    const { eventType, toolCallId, toolName, payload } = segment.content;
    if (eventType !== "result") return "";
    const known = classification.get(toolCallId);
    return known && !known.preserveInSummary
      ? (known.condensedRepresentation ?? "")
      : describeCall(toolName, payload?.args);
  });
  return `[Assistant]: ${lines.filter(Boolean).join("\n")}`.trimEnd();
}
