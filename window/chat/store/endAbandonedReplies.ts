import {
  type AssistantMessageData,
  CALL_BROKEN_OFF,
  CALL_UNANSWERED,
  type ChatMessage,
  CLOSED_EARLY,
  type RecordedCall,
  type RecordedCalls,
  type ToolEventContent,
} from "../../../contract";
import { hostAPI } from "../hostAPI";
import { type AssistantMessage, isAssistantMessage } from "../messages/messageKinds";
import {
  callsOf,
  changeCalls,
  hasOpenCalls,
  stopOpenCalls,
  stoppedResult,
  withResult,
} from "../messages/openCalls";
import { needs } from "../needs";

/** The id of the message that shows a running agent's work in its chat. The host writes this message. */
export const liveSubagentId = (sessionId: string): string => `${sessionId}::subagent-assistant`;

const isOpen = ({ isStreaming, stopReason }: AssistantMessageData): boolean => isStreaming && !stopReason;

/**
 * Ends replies that were left unfinished when their window or the host closed. Each reply gets the calls that the
 * host has recorded. A reply whose question can still be answered stays open until the next turn begins. Messages
 * that need no change stay the same objects.
 */
export async function endAbandonedReplies(
  projectPath: string,
  chatId: string,
  messages: ChatMessage[],
  { isNextTurn = false } = {},
): Promise<ChatMessage[]> {
  const isAbandoned = (message: ChatMessage): message is AssistantMessage =>
    isAssistantMessage(message) &&
    message.id !== liveSubagentId(chatId) &&
    (isOpen(message.messageData) || (!isNextTurn && hasOpenCalls(message.messageData)));
  if (!messages.some(isAbandoned)) return messages;
  const { chatIsGenerating, chatGetRecordedCalls } = hostAPI();
  if (!isNextTurn && (await chatIsGenerating?.(chatId).catch(() => undefined)) !== false) return messages;
  const record: RecordedCalls = (await chatGetRecordedCalls?.(projectPath, chatId).catch(() => null)) ?? {
    calls: [],
  };
  const first = messages.findIndex(({ id }) => id === record.replyId);

  return messages.map((message, index) => {
    if (!isAbandoned(message)) return message;
    const data = message.messageData;
    if (!isOpen(data)) return { ...message, messageData: stopOpenCalls(data, CALL_BROKEN_OFF) };
    // A turn has several replies if the user wrote into it. Calls that an earlier reply contains aren't added again.
    const earlier = messages.slice(first, index).filter(isAssistantMessage);
    const told = new Set(
      earlier.flatMap((reply) => callsOf(reply.messageData)).map(({ toolCallId }) => toolCallId),
    );
    const own =
      first < 0 || first > index ? [] : record.calls.filter(({ call }) => !told.has(call.toolCallId ?? ""));
    return { ...message, messageData: endReply(data, own, record.askingCallId, isNextTurn) };
  });
}

function endReply(
  data: AssistantMessageData,
  recorded: RecordedCall[],
  askingCallId: string | undefined,
  isNextTurn: boolean,
): AssistantMessageData {
  let isAsking = false;
  let ending: Partial<AssistantMessageData> = { stopReason: "error", errorMessage: CLOSED_EARLY };
  const completed = changeCalls(withMissingCalls(data, recorded), (stored) => {
    if (stored.eventType === "result") return stored;
    const known = recorded.find(({ call }) => call.toolCallId === stored.toolCallId);
    if (!known && stored.eventType === "start") return undefined;
    const call: ToolEventContent = {
      ...stored,
      eventType: "call",
      payload: { ...stored.payload, ...known?.call },
    };
    const { result, printed = "" } = known ?? {};
    if (call.toolCallId === askingCallId && !printed && (!result || result.ending === "stopped")) {
      isAsking = !isNextTurn;
      if (isAsking) return call;
      const answer = needs.resultBeforeMessage(call);
      ending = answer ? { stopReason: "response_finish", isContinuation: true } : { stopReason: "user_stop" };
      return withResult(call, answer ?? stoppedResult(CALL_UNANSWERED, undefined));
    }
    const { liveOutput = "" } = call.payload;
    // For a long output, the host has only the beginning, and the reply only the end.
    const output = printed.includes(liveOutput) ? printed : liveOutput;
    return withResult(call, result ?? stoppedResult(CALL_BROKEN_OFF, output));
  });
  return isAsking ? completed : { ...completed, isStreaming: false, ...ending };
}

function withMissingCalls(data: AssistantMessageData, recorded: RecordedCall[]): AssistantMessageData {
  const held = new Set(callsOf(data).map(({ toolCallId }) => toolCallId));
  const missing = recorded.flatMap(({ call, startedAt }) => {
    const { toolCallId = "", name: toolName = "" } = call;
    const content: ToolEventContent = {
      eventType: "call",
      toolCallId,
      toolName,
      payload: call,
      timestamp: new Date(startedAt),
    };
    return held.has(toolCallId) ? [] : { type: "tool_event" as const, content };
  });
  return { ...data, responseContent: [...data.responseContent, ...missing] };
}
