/*
 * Changes replies in response to streamed content, tool events, costs and command runs. Apart from
 * the plain conversion of blocks, the actions hand an edit to `changeReply`, which finds the
 * reply, runs the edit on its data, puts the result in the store and passes it on for storing. An
 * edit that returns undefined changes nothing. Streamed content is rebuilt from the full list of
 * blocks, whereas the other edits start from the data already held. The time spent on file
 * selection, recorded here too, is later subtracted from the reasoning time.
 */
import {
  type AssistantMessageData,
  type ChatMessage,
  isEditOrWriteTool,
  type RateLimitSnapshot,
  type ReasoningPart,
  type ResponseContentItem,
} from "../../../contract";
import { LogCategory, logger } from "../../core";
import { copySharing, historyValuesEqual } from "../history/values";
import { markEvicted } from "../messages/eviction";
import { collectEvictedToolCallIds } from "../messages/evictionMarks";
import { isCompactMessage } from "../messages/messageKinds";
import { convertBlocksToSegments, toolBlockCallId, toolEventSegment } from "../messages/segments";
import type { StreamBlock, ToolEvent } from "../messages/streamBlocks";
import { payloadToolCallId } from "../messages/toolNames";
import { changeReply, type ReplyEdit } from "./changeReply";
import type { StoreParts } from "./parts";

/** Changes replies. Most promises resolve before the host has stored the change. The end of the turn waits for that. */
export interface AssistantActions {
  /**
   * `blocks` must hold the whole content so far, not just what is new: earlier segments are
   * dropped unless `outlivesStream` keeps them.
   */
  updateMessageMainResponse(
    chatId: string,
    messageId: string,
    reasoningText: ReasoningPart[],
    blocks: StreamBlock[],
  ): Promise<void>;
  _convertParsedContentToMessageContent(blocks: StreamBlock[]): ResponseContentItem[];
  updateMessageToolEvents(chatId: string, messageId: string, events: ToolEvent[]): Promise<void>;
  /** returns the number of removed segments */
  discardProvisionalToolCalls(chatId: string, messageId: string, toolCallIds: string[]): Promise<number>;
  updateMessageFileSelect(
    chatId: string,
    messageId: string,
    thoughtProcess: ReasoningPart[],
    files?: string[],
    modelUsed?: string,
  ): Promise<void>;
  updateMessageExplanationCost(chatId: string, messageId: string, cost: number): Promise<void>;
  /** Marks a command as run. `index` is the segment's position. `command` identifies it in a text segment. */
  setTerminalCommandHasRun(
    chatId: string,
    messageId: string,
    index: number,
    hasRun: boolean,
    command?: string,
  ): Promise<void>;
  updateAssistantMessageRateLimitSnapshot(
    chatId: string,
    messageId: string,
    snapshot: RateLimitSnapshot,
  ): Promise<void>;
}

const millisecondsSince = ({ timestamp }: ChatMessage): number => Date.now() - new Date(timestamp).getTime();

/**
 * Uses `||`, so that an empty `toolCallId` also falls back to the id in the payload.
 */
const callIdOf = (segment: ResponseContentItem): string | undefined =>
  segment.type === "tool_event"
    ? segment.content.toolCallId || payloadToolCallId(segment.content.payload)
    : undefined;

/** Whether a segment stays when the stream no longer contains it, as file edits and the window's own events do. */
function outlivesStream(segment: ResponseContentItem, streamedIds: ReadonlySet<string>): boolean {
  if (segment.type !== "tool_event") return false;
  if (segment.content.synthetic) return true;
  const id = callIdOf(segment);
  // An edit that is still streamed is dropped here, since the converted blocks add it again and it
  // would otherwise appear twice. One without an id can't be matched and is dropped too.
  return id !== undefined && !streamedIds.has(id) && isEditOrWriteTool(segment.content.toolName);
}

function withStreamedContent(
  data: AssistantMessageData,
  message: ChatMessage,
  reasoningText: ReasoningPart[],
  blocks: StreamBlock[],
): AssistantMessageData {
  const streamedIds = new Set(
    blocks.flatMap((block) => (block.type === "tool" ? (toolBlockCallId(block) ?? []) : [])),
  );
  const next: AssistantMessageData = {
    ...data,
    responseContent: [
      ...data.responseContent.filter((segment) => outlivesStream(segment, streamedIds)),
      ...convertBlocksToSegments(blocks),
    ],
  };
  // Once the reply has ended, a late update must not stretch its processing time up to now.
  const isFinished = typeof data.stopReason === "string" || data.isStreaming === false;
  if (!isFinished) next.processingTime = millisecondsSince(message);
  const modelType = blocks.map(({ data }) => data && "modelType" in data && data.modelType).find(Boolean);
  if (!data.modelType && modelType) next.modelType = modelType;

  const held = data.reasoningData;
  // Empty or unchanged reasoning leaves the held text and time as they are.
  if (reasoningText.length > 0 && !historyValuesEqual(reasoningText, held?.reasoningText)) {
    const selecting = data.fileSelectData?.fileSelectTime ?? 0;
    // The processing time includes the file selection, which is taken off: 12,300 ms with 4 s of
    // selection gives ceil(12.3 - 4) = 9 s. After the end, a time already held wins over this one.
    const thinking = Math.max(0, Math.ceil(next.processingTime / 1000 - selecting));
    next.reasoningData = {
      reasoningText: structuredClone(reasoningText),
      reasoningTime: isFinished ? (held?.reasoningTime ?? thinking) : thinking,
    };
  }

  // Ids marked in the old data count too, because segments that carried the marks may just have
  // been replaced by ones built from the blocks.
  const evicted = new Set([...collectEvictedToolCallIds(data), ...collectEvictedToolCallIds(next)]);
  return evicted.size > 0 ? copySharing(markEvicted(next, evicted).data, data) : next;
}

/**
 * Returns undefined for a segment that can't record a run, which leaves the reply unchanged. In
 * text, the command is taken out before it is added, so it's listed once: noting "a" in ["a", "b"]
 * gives ["b", "a"], and `hasRun` false gives ["b"].
 */
function noteRun(
  segment: ResponseContentItem,
  hasRun: boolean,
  command: string | undefined,
): ResponseContentItem | undefined {
  if (segment.type === "terminal_command") return { ...segment, content: { ...segment.content, hasRun } };
  if (segment.type !== "raw_text" || command === undefined) return undefined;
  const others = (segment.commandsRun ?? []).filter((known) => known !== command);
  return { ...segment, commandsRun: hasRun ? [...others, command] : others };
}

export function createAssistantActions(parts: StoreParts): AssistantActions {
  const { chats, history } = parts;

  /** Stores copies, since the caller may change the values later. Equal parts stay the same objects. */
  const change = (chatId: string, messageId: string, edit: ReplyEdit) =>
    changeReply(parts, chatId, messageId, (data, message) => {
      const next = edit(data, message);
      // An undefined result passes through, so that `changeReply` stores nothing.
      return next && copySharing(next, data);
    });

  return {
    _convertParsedContentToMessageContent: convertBlocksToSegments,

    updateMessageMainResponse: async (chatId, messageId, reasoningText, blocks) => {
      await changeReply(parts, chatId, messageId, (data, message) =>
        withStreamedContent(data, message, reasoningText, blocks),
      );
    },

    updateMessageToolEvents: async (chatId, messageId, events) => {
      await change(chatId, messageId, (data) => ({
        ...data,
        responseContent: [...data.responseContent, ...events.map(toolEventSegment)],
      }));
    },

    discardProvisionalToolCalls: async (chatId, messageId, toolCallIds) => {
      // Without empty ids in the set, the "" used below for a missing id can't match.
      const ids = new Set(toolCallIds.filter((id) => typeof id === "string" && id !== ""));
      if (ids.size === 0) return 0;
      // Set by the edit, which runs before the promise resolves; it stays 0 if there is no such
      // reply.
      let removed = 0;
      await change(chatId, messageId, (data, message) => {
        if (isCompactMessage(message)) return undefined;
        // Only "start" events go, so a call's later events stay even if its id is listed.
        const responseContent = data.responseContent.filter(
          (segment) =>
            segment.type !== "tool_event" ||
            segment.content.eventType !== "start" ||
            !ids.has(callIdOf(segment) ?? ""),
        );
        removed = data.responseContent.length - responseContent.length;
        return removed > 0 ? { ...data, responseContent } : undefined;
      });
      return removed;
    },

    updateMessageFileSelect: async (chatId, messageId, thoughtProcess, files = [], modelUsed = "") => {
      // throws if the chat hasn't been loaded
      history.beginChange(chatId, [messageId]);
      const message = chats.findMessage(chatId, messageId);
      const selected = chats.stateOf(chatId)?.selectedPaths;
      // Checked before the selection changes, so that an unknown message or a user's message
      // doesn't alter the chat's paths.
      if (!message || message.isUser || !selected) return;
      const { getSessionProject, setSelectedPathsForChat } = chats.get();
      await setSelectedPathsForChat(getSessionProject(chatId), chatId, new Set([...selected, ...files]));
      await change(chatId, messageId, (data) => ({
        ...data,
        fileSelectData: {
          filesSelected: files,
          thoughtProcess,
          fileSelectTime: Math.ceil(millisecondsSince(message) / 1000),
          modelUsed,
        },
      }));
    },

    updateMessageExplanationCost: async (chatId, messageId, cost) => {
      await change(chatId, messageId, (data) => {
        const { explanationCost = 0 } = data;
        logger.info(LogCategory.CHAT_STORE, "Explanation cost: {} + {}", explanationCost, cost);
        return { ...data, explanationCost: explanationCost + cost };
      });
    },

    setTerminalCommandHasRun: async (chatId, messageId, index, hasRun, command) => {
      await changeReply(
        parts,
        chatId,
        messageId,
        (data) => {
          const segment = data.responseContent?.[index];
          // An index outside the list gives no segment, so `with`, which throws a RangeError for
          // such an index, isn't reached.
          const noted = segment && noteRun(segment, hasRun, command);
          return noted && { ...data, responseContent: data.responseContent.with(index, noted) };
        },
        { immediate: true },
      );
    },

    updateAssistantMessageRateLimitSnapshot: async (chatId, messageId, snapshot) => {
      await change(chatId, messageId, (data) => ({ ...data, rateLimitSnapshot: { ...snapshot } }));
    },
  };
}
