import {
  type ChatMessage,
  type ResponseContentItem,
  summarizeToolArgs,
  type ToolEventContent,
  truncateMiddle,
} from "../../../../contract";
import { proposalsIn, proposalText } from "../../prompt/history/proposals";
import { readCall } from "../../prompt/history/toolEvents";
import { getChatTextContent, renderPlainSegment } from "../../prompt/text/messageText";
import type { BranchSelections } from "../../prompt/types";
import type { ToolCallClassification } from "../../tools/ToolCallClassifier";

/** Formats a chat for the summarising model. */

const LONGEST_PROSE = 4000;

/** Returns "" for tool calls and the edits that they made. */
export function segmentToSummaryText(segment: ResponseContentItem): string {
  const text =
    segment.type === "file_edit"
      ? proposalsIn([segment]).map(proposalText).join("")
      : renderPlainSegment(segment);
  return truncateMiddle(text, LONGEST_PROSE);
}

/**
 * Describes a call with its short result. Without results, the summarising model would guess what was done. A
 * result that is only a note is left out.
 */
export function describeCallWithResult(event: ToolEventContent): string {
  const call = describeCall(event.toolName, event.payload?.args);
  const { short, whole, isError } = readCall(event);
  const isNote = short !== whole && short.startsWith("[");
  return isNote ? call : `${call} ${isError ? "failed" : "→"} ${short}`;
}

const describeCall = (toolName: string | undefined, args: unknown): string =>
  `[${toolName || "unknown"}: ${summarizeToolArgs(toolName || "unknown", args ?? {})}]`;

export const formatUserForSummary = (message: ChatMessage, selections?: BranchSelections): string =>
  `[User]: ${getChatTextContent(message, selections)}`;

export const formatAssistantForSummary = (message: ChatMessage): string =>
  `[Assistant]: ${getChatTextContent(message)}`;

/** Formats tool calls. Those that only searched or read get their shortest form. */
export function formatAssistantToolsForSummary(
  segments: readonly ResponseContentItem[],
  classification: ReadonlyMap<string, ToolCallClassification>,
): string {
  const lines = segments.map((segment) => {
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
