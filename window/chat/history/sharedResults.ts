import type { ChatMessage } from "../../../contract";
import { isRecord } from "./values";

/**
 * Earlier versions stored a tool's output twice. This lets both copies use the same text to save memory. It changes
 * the message in place, so call it only for a message that nothing else uses yet.
 */
export function withSharedResults(message: ChatMessage): ChatMessage {
  const { messageData } = message;
  if ("responseContent" in messageData && Array.isArray(messageData.responseContent))
    for (const { content } of messageData.responseContent) shareInResult(content);
  return message;
}

function shareInResult(content: unknown): void {
  if (!isRecord(content) || content.eventType !== "result") return;
  const { payload } = content;
  if (!isRecord(payload) || !isRecord(payload.result)) return;
  for (const field in payload.result) {
    const text = payload.result[field];
    if (typeof text === "string" && payload[field] === text) payload.result[field] = payload[field];
  }
}
