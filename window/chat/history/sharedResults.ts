import type { ChatMessage } from "../../../contract";
import { isRecord } from "./values";

/**
 * Lets the two copies of a tool's output that earlier versions stored share one text, so that a long output takes
 * its memory once. Only for a message that has just arrived and that nobody else has yet.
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
