import {
  type AssistantMessageData,
  type ChatMessage,
  type FileAttachment,
  isReadTool,
  type RawContentBlock,
} from "../../../contract";
import { TEXT_ATTACHMENT_MIMES } from "../../catalogue";
import {
  type AssistantMessage,
  computeActiveBranchPath,
  isCompactMessage,
  isUserMessage,
  resolveUserMessageVariant,
  type UserMessage,
} from "../../chat";
import {
  coveredToolCallIdsOf,
  intraTurnSummaryBlock,
} from "../compaction/summaryText/conversationSummaryBlock";
import { transcriptBudgetOfChat } from "../compaction/summaryText/transcriptBudget";
import { chatMediaRelPath } from "../tools/chatFolders";
import {
  condenseCoveredToolResult,
  type HistoryResult,
  toolResultContentForHistory,
  truncateToolResultForHistory,
} from "../tools/historyResult";
import { jsonText } from "../tools/jsonText";
import { toolResultPayloadToString } from "../tools/payloadText";
import { attachedFileRefTag, inlineAttachedFileText } from "./attachments/attachedFileTags";
import { extractedAttachmentText } from "./attachments/extractedText";
import { buildKeepFullToolCallIds } from "./history/keptResults";
import { formatPriorToolUseBlock, parseArgs } from "./history/legacyReply";
import { createMemo } from "./history/memoized";
import { condenseRawContentBlocks, findRawToolUse, isSentRaw } from "./history/rawReply";
import { coveredIdsOf } from "./history/readBranch";
import { extractToolEventsFromSegments } from "./history/toolEvents";
import { getChatTextContent } from "./text/messageText";
import type { BranchSelections } from "./types";

/** What the composer measures while the user types: for each message a text of about the size it will have. */

export interface EstimationOptions {
  activeAssistantMessageId?: string;
  isLastAssistant?: boolean;
  mostRecentAssistantMessageId?: string;
  /** counts what was read from files as if it had left the conversation */
  treatReadsAsEvicted?: boolean;
  chatId?: string;
}

/** The shown branch without what its summaries stand for; the summaries themselves count. */
export function getEffectiveChatHistoryForTokenCounting(
  messages: readonly ChatMessage[] | null | undefined,
  branchSelections?: BranchSelections | null,
): ChatMessage[] {
  if (!messages?.length) return [];
  const path = new Set(computeActiveBranchPath(messages, branchSelections ?? {}));
  const onBranch = messages.filter(({ id }) => path.has(id));
  const covered = coveredIdsOf(onBranch.filter(isCompactMessage));
  return onBranch.filter(({ id }) => !covered.has(id));
}

const replyTexts = createMemo<AssistantMessage, string>();

export function getChatTextContentForTokenEstimation(
  message: ChatMessage,
  branchSelections?: BranchSelections | null,
  options: EstimationOptions = {},
): string {
  if (isCompactMessage(message)) return message.messageData.compactText;
  if (isUserMessage(message)) return userText(message, branchSelections, options.chatId);
  const reply = message as AssistantMessage;
  const activeId = options.activeAssistantMessageId ?? (options.isLastAssistant ? message.id : undefined);
  const place = {
    isActiveAssistantTurn: message.id === activeId,
    isMostRecentAssistantTurn: message.id === options.mostRecentAssistantMessageId,
  };
  const budget = reply.messageData.intraTurnSummary && transcriptBudgetOfChat(options.chatId);
  const key = [...Object.values(place), options.treatReadsAsEvicted, budget].join();
  return replyTexts(reply, key, () => {
    const { messageData: data } = reply;
    const writer: ReplyEstimate = {
      data,
      isCondensed: !place.isActiveAssistantTurn && !place.isMostRecentAssistantTurn,
      keptFull: buildKeepFullToolCallIds(data, place),
      coveredIds: coveredToolCallIdsOf(data),
      treatReadsAsEvicted: options.treatReadsAsEvicted === true,
      summaryBlock: intraTurnSummaryBlock(data, budget),
    };
    return isSentRaw(data) ? rawReplyText(writer) : replyText(reply, writer);
  });
}

function userText(
  message: UserMessage,
  selections: BranchSelections | null | undefined,
  chatId?: string,
): string {
  const { fileAttachments = [] } = resolveUserMessageVariant(message.messageData, selections?.[message.id]);
  return [getChatTextContent(message, selections), ...fileAttachments.map((file) => fileText(file, chatId))]
    .filter(Boolean)
    .join("\n");
}

function fileText(file: FileAttachment, chatId: string | undefined): string {
  const { name, path = "", projectRelPath, mediaRef, textContent, fileSize = 0, fileType } = file;
  if (file.extracted && chatId)
    return extractedAttachmentText(file, { chatId, supportsNativePdf: false, supportsImage: true }).join(
      "\n",
    );
  if (mediaRef && chatId && TEXT_ATTACHMENT_MIMES.includes(fileType?.toLowerCase())) {
    const reference = projectRelPath || chatMediaRelPath(chatId, mediaRef);
    return attachedFileRefTag(name, reference, fileSize, projectRelPath ? undefined : path.trim());
  }
  return textContent ? inlineAttachedFileText(name, textContent) : "";
}

interface ReplyEstimate {
  data: AssistantMessageData;
  isCondensed: boolean;
  keptFull: ReadonlySet<string>;
  coveredIds: ReadonlySet<string>;
  treatReadsAsEvicted: boolean;
  summaryBlock: string;
}

const countsInFull = (estimate: ReplyEstimate, toolCallId: string, toolName: string): boolean =>
  estimate.keptFull.has(toolCallId) &&
  !estimate.coveredIds.has(toolCallId) &&
  !(estimate.treatReadsAsEvicted && isReadTool(toolName));

const shortened = (result: HistoryResult): string =>
  result.isCovered || result.evicted
    ? condenseCoveredToolResult(result)
    : truncateToolResultForHistory(result);

const joined = (...parts: string[]): string => parts.filter((part) => part.trim()).join("\n");

function replyText(message: AssistantMessage, estimate: ReplyEstimate): string {
  const { data, isCondensed, coveredIds } = estimate;
  const calls = extractToolEventsFromSegments(data.responseContent ?? []);
  const text = getChatTextContent(message, null, {
    condensed: isCondensed,
    condenseFileEdits: isCondensed,
    excludeToolContent: calls.length > 0,
    intraTurnCoveredIds: coveredIds,
  });
  if (calls.length === 0) return text;
  const blocks = calls.map(({ toolCallId, name, args, result = "", evicted, isError }) => {
    const keepFull = countsInFull(estimate, toolCallId, name);
    const isCovered = coveredIds.has(toolCallId);
    const call = { toolName: name, args: parseArgs(args), resultPayload: result, evicted, isCovered };
    const content =
      isError || keepFull ? toolResultContentForHistory({ ...call, isError, keepFull }) : shortened(call);
    return formatPriorToolUseBlock(name, toolCallId, args, content);
  });
  return joined(estimate.summaryBlock, ...blocks, text);
}

function rawReplyText(estimate: ReplyEstimate): string {
  const { data, coveredIds, summaryBlock } = estimate;
  const blocks = condenseRawContentBlocks(data.rawContentBlocks ?? [], data);
  const results = (data.toolResults ?? []).map(({ tool_use_id: id, content, evicted }) => {
    const { name = "unknown", input = {} } = findRawToolUse(data.rawContentBlocks, id) ?? {};
    const text = countsInFull(estimate, id, name)
      ? toolResultPayloadToString(content)
      : shortened({
          toolName: name,
          args: input,
          resultPayload: content,
          evicted,
          isCovered: coveredIds.has(id),
        });
    return `<tool_result name="${name}" id="${id}">\n${text}\n</tool_result>`;
  });
  const texts = blocks.map((block: RawContentBlock) => (block.type === "text" ? block.text : ""));
  const uses = blocks.map((block: RawContentBlock) =>
    block.type === "tool_use"
      ? `<tool_use name="${block.name || "unknown"}" id="${block.id}">\n${jsonText(block.input ?? {})}\n</tool_use>`
      : "",
  );
  return joined(summaryBlock, ...uses, ...results, ...texts);
}
