/*
 * Turns chat messages into the text that a summarising model reads, choosing a format by the kind
 * of message. A reply that already has a summary of its older part is given as that summary,
 * followed by the units after its cut, so the same content isn't told twice. The walk over a
 * reply's units also serves callers that want just a range of them. For whole lists there is a
 * shorter form, which classifies the tool calls of all messages together before it formats any.
 */
import type { ChatMessage } from "../../../../contract";
import { type AssistantMessage, isAssistantMessage, isCompactMessage, isUserMessage } from "../../../chat";
import { iterateContextUnits } from "../../budget/contextUnits";
import { resolveIntraTurnCutIndex } from "../../budget/intraTurnCut";
import type { BranchSelections } from "../../prompt/types";
import { ToolCallClassifier } from "../../tools/ToolCallClassifier";
import { stripArtifactRegistry } from "../registry/registryText";
import {
  describeCallWithResult,
  formatAssistantForSummary,
  formatAssistantToolsForSummary,
  formatUserForSummary,
  segmentToSummaryText,
} from "../summaryText/segmentSummaryText";

interface SegmentRange {
  /** the part's range, counted in context units; the end isn't included */
  segmentStart?: number;
  segmentEnd?: number;
  /**
   * Calls with these ids are left out; text in the range is still included.
   */
  excludeToolCallIds?: ReadonlySet<string>;
}

/** Formats a part of a reply: its text, and one line for each tool call. */
export function formatAssistantSegmentsForSummary(
  { messageData: data }: AssistantMessage,
  { segmentStart = 0, segmentEnd = Number.POSITIVE_INFINITY, excludeToolCallIds }: SegmentRange = {},
): string {
  const parts: string[] = [];
  // Starts with the excluded ids and grows with each call described, so a call that turns up in
  // several units gets one line.
  const told = new Set(excludeToolCallIds);
  let index = 0;
  for (const unit of iterateContextUnits(data)) {
    if (index >= segmentEnd) break;
    // The index moves on for skipped units too, so it stays a position in the whole reply. A start
    // of 2 and an end of 5 give units 2, 3 and 4.
    if (index++ < segmentStart) continue;
    if (!unit.endsOnToolResult) {
      const text = segmentToSummaryText(unit.segment);
      if (text) parts.push(text);
      continue;
    }
    for (const event of unit.toolEvents) {
      const { toolCallId } = event;
      if (told.has(toolCallId)) continue;
      told.add(toolCallId);
      parts.push(describeCallWithResult(event));
    }
  }
  return parts.join("\n\n");
}

export function formatMessageForSummary(message: ChatMessage, selections: BranchSelections): string {
  if (isCompactMessage(message))
    return `[Previous Summary]:\n${stripArtifactRegistry(message.messageData.compactText)}`;
  if (isUserMessage(message)) return formatUserForSummary(message, selections);
  return isAssistantMessage(message) ? formatReply(message) : "";
}

function formatReply(message: AssistantMessage): string {
  const { intraTurnSummary: summary } = message.messageData;
  const own = summary?.text?.trim() ?? "";
  // A stored summary without text can't stand for anything, so the reply is then told from its
  // first unit.
  const rest = formatAssistantSegmentsForSummary(message, {
    segmentStart: summary && own ? resolveIntraTurnCutIndex(message.messageData, summary) : 0,
  });
  const parts = [stripArtifactRegistry(own), rest.trim()];
  // An empty reply leaves just the label, without the space after it.
  return `[Assistant]: ${parts.filter(Boolean).join("\n\n")}`.trimEnd();
}

/** Formats messages with one short line for each tool call. */
export function formatMessagesForSummary(
  messages: readonly ChatMessage[],
  selections: BranchSelections,
): string {
  const classification = ToolCallClassifier.classifyToolCalls({ messages, branchSelections: selections });
  return messages
    .map((message) => {
      if (!isAssistantMessage(message)) return formatMessageForSummary(message, selections);
      const { responseContent } = message.messageData;
      if (!responseContent?.length) return "[Assistant]:";
      // Falls back to the other format when the tool form gives an empty string.
      return (
        formatAssistantToolsForSummary(responseContent, classification) || formatAssistantForSummary(message)
      );
    })
    .join("\n\n");
}
