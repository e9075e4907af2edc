import type { AssistantMessageData, ChatMessage, ResponseContentItem } from "../../../contract";
import { hostAPI } from "../hostAPI";

/** A chat that shows a running subagent holds this message; the host writes it. */
export const liveSubagentId = (sessionId: string): string => `${sessionId}::subagent-assistant`;

const isOpenReply = ({ isUser, messageData }: ChatMessage): boolean =>
  !isUser &&
  "isStreaming" in messageData &&
  messageData.isStreaming &&
  !messageData.stopReason &&
  !messageData.responseContent.some(isAwaitingPermission);

/** The user's answer still carries the call out. */
const isAwaitingPermission = (segment: ResponseContentItem): boolean =>
  segment.type === "tool_event" &&
  segment.content.eventType !== "result" &&
  Boolean(segment.content.payload?.permissionInfo);

/** A turn that went down with its window or with the host has left its reply as if it still went on. */
export async function endAbandonedReplies(
  sessionId: string,
  messages: ChatMessage[],
): Promise<ChatMessage[]> {
  const isAbandoned = (message: ChatMessage) =>
    isOpenReply(message) && message.id !== liveSubagentId(sessionId);
  if (!messages.some(isAbandoned)) return messages;
  const isGenerating = await hostAPI()
    .chatIsGenerating?.(sessionId)
    .catch(() => undefined);
  if (isGenerating !== false) return messages;
  return messages.map((message) => {
    if (!isAbandoned(message)) return message;
    const messageData: AssistantMessageData = {
      ...(message.messageData as AssistantMessageData),
      isStreaming: false,
      stopReason: "error",
    };
    return { ...message, messageData };
  });
}
