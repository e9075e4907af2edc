import type { ChatMessage } from "../../../contract";
import { isRecord } from "./values";

/**
 * Earlier versions stored a tool's output twice, once in `result`. Both then refer to one text, so that a
 * long output takes its memory once. For a message that has just arrived: nobody else has it yet.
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
