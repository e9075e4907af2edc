import type { ChatMessage } from "../../../contract";
import { isRecord } from "./values";

/**
 * A tool's payload often holds its output twice, once in `result`. Both then refer to one text, so that a
 * long output takes its memory once. For messages that have just arrived: nobody else has them yet.
 */
export function shareRepeatedResultStrings(messages: readonly ChatMessage[]): void {
  for (const { messageData } of messages)
    if ("responseContent" in messageData && Array.isArray(messageData.responseContent))
      for (const { content } of messageData.responseContent) shareInResult(content);
}

function shareInResult(content: unknown): void {
  if (!isRecord(content) || content.eventType !== "result") return;
  const { payload } = content;
  if (!isRecord(payload) || !isRecord(payload.result)) return;
  for (const [field, text] of Object.entries(payload.result))
    if (typeof text === "string" && payload[field] === text) payload.result[field] = payload[field];
}
