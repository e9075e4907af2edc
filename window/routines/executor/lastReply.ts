/*
 * Finds a chat's newest assistant message and condenses it, so that a caller that polls can tell
 * progress by comparing two strings.
 */
import type { ChatMessage, ToolEventContent } from "../../../contract";
import { type AssistantMessage, chatStore, isAssistantMessage } from "../../chat";

export const lastAssistantMessage = (messages: readonly ChatMessage[] = []): AssistantMessage | null =>
  messages.findLast(isAssistantMessage) ?? null;

export const lastReplyOf = (chatId: string): AssistantMessage | null =>
  lastAssistantMessage(chatStore.getState()._messagesBySession.get(chatId));

/** `fingerprint` changes with each new text and each step of a tool call. */
export function turnProgressFingerprint(reply: AssistantMessage | null) {
  // Differs from the `0|2|` of a reply without segments, so the arrival of an empty reply counts
  // as progress too.
  if (!reply) return { fingerprint: "none", toolInFlight: false };
  const segments = reply.messageData.responseContent ?? [];
  const calls = segments.flatMap((segment): ToolEventContent[] => {
    if (segment.type === "tool_event") return [segment.content];
    return segment.type === "tool_group" ? segment.content.tools.map(({ data }) => data) : [];
  });
  // The JSON enters the fingerprint only by its length, so a step that leaves the length the same
  // shows only here. Sorting makes the order of the calls irrelevant.
  const states = calls.map(({ toolCallId, eventType }) => `${toolCallId}:${eventType}`).sort();
  return {
    fingerprint: `${segments.length}|${JSON.stringify(segments).length}|${states}`,
    toolInFlight: calls.some(({ eventType }) => eventType !== "result"),
  };
}
