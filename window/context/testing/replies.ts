/*
 * Builds the stored form of replies and chats from short descriptions, so that tests state only
 * what matters to them. Small builders make single segments, and `chatOf` places lists of these in
 * messages and links the messages into one path without forks. Ids and times derive from the
 * position or are fixed, so the same input gives the same chat on each run.
 */
import type {
  AssistantMessageData,
  ChatMessage,
  IntraTurnSummary,
  ResponseContentItem,
  ToolEventContent,
  ToolPayload,
} from "../../../contract";

/** Builds replies and chats for tests. */

export const said = (content: string): ResponseContentItem => ({ type: "raw_text", content });

export const thought = (body: string): ResponseContentItem => ({
  type: "reasoning_block",
  content: { reasoningText: [{ body }], reasoningTime: 0, isStreaming: false },
});

/**
 * A given payload replaces the default `raw` entirely, but `args` stays an empty object unless the
 * payload brings its own. `more` is spread last, so it can override any field, even the event
 * type.
 */
export const used = (
  toolCallId: string,
  toolName = "Bash",
  payload: ToolPayload = { raw: `result of ${toolCallId}` },
  more: Partial<ToolEventContent> = {},
): ResponseContentItem => ({
  type: "tool_event",
  content: {
    eventType: "result",
    toolCallId,
    toolName,
    payload: { args: {}, ...payload },
    timestamp: new Date(0),
    ...more,
  },
});

/**
 * `more` is spread last, so a `responseContent` in it would replace the first argument.
 */
export const replyData = (
  responseContent: ResponseContentItem[],
  more: Partial<AssistantMessageData> = {},
): AssistantMessageData => ({ processingTime: 0, isStreaming: false, responseContent, ...more });

/** A text, or a tool call with an id, with this many estimated tokens. */
export const sized = (unit: number | [id: string, size: number]): ResponseContentItem =>
  typeof unit === "number"
    ? said("x".repeat(unit * 3.5))
    : used(unit[0], "Bash", { result: "x".repeat(unit[1] * 3.5 - 3) });

/**
 * The defaults describe a summary that covers no tool calls and cuts at the first segment.
 */
export const summaryOf = (fields: Partial<IntraTurnSummary>): IntraTurnSummary =>
  ({ text: "", coveredToolCallIds: [], cutSegmentIndex: 0, createdAt: "", ...fields }) as IntraTurnSummary;

type Turn = string | ResponseContentItem[] | ChatMessage;

/** Builds a chat in which user and assistant take turns. Texts are the user's messages, lists are replies. */
export function chatOf(...turns: Turn[]): ChatMessage[] {
  // Ids count places from 1, and a ready message takes up a place too: after a text and a ready
  // message, the next reply is `m3`.
  const messages = turns.map((turn, index): ChatMessage => {
    // A ready message, such as one from `compactNode`, keeps its own id and time. Lists are
    // objects as well, so they have to be ruled out first.
    if (!Array.isArray(turn) && typeof turn === "object") return turn;
    return {
      id: `m${index + 1}`,
      format_ver: "v2",
      parent_id: null,
      children_id: [],
      isUser: typeof turn === "string",
      timestamp: new Date(index),
      messageData:
        typeof turn === "string"
          ? { variants: { original: { text: turn, createdAt: new Date(0) } }, images: [] }
          : replyData(turn),
    };
  });
  // Links need a second pass, since a neighbour may be a ready message with an id of its own. They
  // are set on copies, which leaves the given message as it was but replaces its links in the
  // chat. `chatOf("Q", [said("A")])` gives `m1` the child `m2`, and `m2` the parent `m1`.
  return messages.map((message, index) => ({
    ...message,
    parent_id: messages[index - 1]?.id ?? null,
    children_id: messages[index + 1] ? [messages[index + 1].id] : [],
  }));
}

/** A summary that replaces these messages. */
export const compactNode = (id: string, compactText: string, compactedMessageIds: string[]): ChatMessage => ({
  id,
  format_ver: "v2",
  parent_id: null,
  children_id: [],
  isUser: false,
  isCompact: true,
  timestamp: new Date(1000),
  messageData: {
    compactText,
    compactedRange: {
      fromMessageId: compactedMessageIds[0],
      toMessageId: compactedMessageIds.at(-1) as string,
      messageCount: compactedMessageIds.length,
      compactedMessageIds,
    },
    branchContext: { activeBranchPath: [], branchSelections: {} },
    metrics: { originalTokens: 0, compactTokens: 0, tokensSaved: 0, compressionRatio: 0 },
    modelUsed: "m",
    createdAt: "",
  },
});
