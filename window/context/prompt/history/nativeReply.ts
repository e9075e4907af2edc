import {
  type ContentBlock,
  findOutputFilePath,
  type ProviderMessage,
  type ResponseContentItem,
  type ToolEventContent,
} from "../../../../contract";
import { isContextRecoveryEvent } from "../../budget/contextRecovery";
import { isToolFileEditSegment, iterateContextUnits } from "../../budget/contextUnits";
import { resolveIntraTurnCutIndex } from "../../budget/intraTurnCut";
import { toolResultContentForHistory } from "../../tools/historyResult";
import { isToolResultError } from "../../tools/toolErrors";
import { truncateMiddle } from "../../tools/truncateMiddle";
import { unmadeEditsIn } from "../../tools/unmadeEdits";
import { cleanAssistantText } from "../text/cleanText";
import { editLabel } from "../text/editLabel";
import { segmentToPromptText } from "../text/messageText";
import { attachReasoningToLastAssistant, reasoningFieldOf } from "../text/reasoning";
import { withTextBeforeCalls } from "./messageBlocks";
import type { ReplyHistory } from "./replyHistory";
import { listReplyCalls, resultOfPayload } from "./toolEvents";

/** Prose behind a summary's cut, in characters. */
export const RETAINED_PROSE = 4000;

/**
 * Writes a reply as it went: the assistant's words and calls, the results, the next words. Answers nothing
 * when the stored calls can't be told apart.
 */
export function emitNativeToolHistory(reply: ReplyHistory): ProviderMessage[] | undefined {
  const { messageData: data } = reply.message;
  const events = listReplyCalls(data.responseContent);
  if (events.length === 0 || events.some(({ toolCallId }) => !toolCallId)) return undefined;
  const writer = createReplyWriter();
  const { intraTurnSummary } = data;
  if (reply.summaryBlock) writer.addText(reply.summaryBlock);
  const cut = intraTurnSummary ? resolveIntraTurnCutIndex(data, intraTurnSummary) : 0;
  const told = new Set<string>();
  const isUnmade = unmadeEditsIn(data.responseContent);

  let index = 0;
  for (const unit of iterateContextUnits(data)) {
    const isSummarized = index++ < cut;
    if (unit.endsOnToolResult) {
      for (const event of unit.toolEvents) {
        if (event.synthetic || isContextRecoveryEvent(event) || reply.coveredIds.has(event.toolCallId))
          continue;
        // A call can be on record twice; the model made it once.
        if (told.has(event.toolCallId)) continue;
        told.add(event.toolCallId);
        writer.addCall(event, reply.keepFullToolCallIds.has(event.toolCallId));
      }
    } else if (!isSummarized && !isUnmade(unit.segment)) addProse(writer, unit.segment, reply);
  }
  const messages = writer.finish(reply.unfoldTrailingText);
  if (messages.length === 0) return undefined;
  return writer.hasReasoning() ? messages : attachReasoningToLastAssistant(messages, data);
}

type ReplyWriter = ReturnType<typeof createReplyWriter>;

function addProse(writer: ReplyWriter, segment: ResponseContentItem, reply: ReplyHistory): void {
  const text =
    segment.type === "file_edit"
      ? editLabel(reply.message.id, segment.content)
      : segmentToPromptText(segment, reply.condensedAssistantText);
  if (segment.type === "reasoning_block") {
    if (text.trim()) writer.addReasoning(text);
    return;
  }
  writer.beginText();
  if (!text.trim()) return;
  const isCapped = reply.message.messageData.intraTurnSummary !== undefined;
  writer.addText(isCapped ? truncateMiddle(text, RETAINED_PROSE) : text, isToolFileEditSegment(segment));
}

function createReplyWriter() {
  const messages: ProviderMessage[] = [];
  let blocks: ContentBlock[] = [];
  let results: ContentBlock[] = [];
  let thoughts: string[] = [];
  /** places of the assistant's messages since thoughts were last given to some */
  let unthought: number[] = [];
  let hasReasoning = false;
  let hasProse = false;

  const hasCalls = () => blocks.some(({ type }) => type === "tool_use");

  /** Text after the last results can join the message before them, so that the reply ends with results. */
  function flush(isMerging = false): void {
    const before = messages.findLastIndex(({ role }) => role === "assistant");
    if (blocks.length > 0) {
      const earlier = messages[before]?.content;
      if (isMerging && !hasCalls() && Array.isArray(earlier)) {
        messages[before] = { ...messages[before], content: [...earlier, ...blocks] };
      } else {
        unthought.push(messages.length);
        messages.push({ role: "assistant", content: withTextBeforeCalls(blocks) });
      }
      blocks = [];
      hasProse = false;
    }
    if (results.length > 0) messages.push({ role: "user", content: results });
    results = [];
  }

  function giveThoughts(): void {
    const text = cleanAssistantText(thoughts.join(""));
    if (text.trim()) {
      for (const place of unthought) messages[place] = { ...messages[place], ...reasoningFieldOf(text) };
      if (unthought.length > 0) hasReasoning = true;
    }
    thoughts = [];
    unthought = [];
  }

  return {
    addReasoning: (text: string): void => void thoughts.push(text),
    /** what was called so far is sent before the assistant says more */
    beginText: (): void => {
      if (results.length === 0 && !hasCalls()) return;
      flush();
      if (unthought.length > 0 && thoughts.length > 0) giveThoughts();
    },
    addText: (text: string, isEditNote = false): void => {
      blocks.push({ type: "text", text });
      if (!isEditNote) hasProse = true;
    },
    addCall: ({ toolCallId: id, toolName, payload, evicted }: ToolEventContent, keepFull: boolean): void => {
      const name = toolName || "unknown";
      const input = payload?.args ?? {};
      const resultPayload = resultOfPayload(payload);
      const outputFile = findOutputFilePath(resultPayload) ?? findOutputFilePath(payload);
      const isError = isToolResultError(payload);
      blocks.push({ type: "tool_use", id, name, input });
      results.push({
        type: "tool_result",
        tool_use_id: id,
        content: toolResultContentForHistory({
          toolName: name,
          args: input,
          resultPayload,
          keepFull,
          evicted,
          outputFile,
          isError,
        }),
        ...(isError && { is_error: true }),
        ...(outputFile && { outputFile }),
      });
    },
    finish: (isUnfolding: boolean): ProviderMessage[] => {
      flush(!(isUnfolding && hasProse));
      giveThoughts();
      return messages;
    },
    hasReasoning: () => hasReasoning,
  };
}
