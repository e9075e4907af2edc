/*
 * Turns a reply whose calls can't be sent as native tool blocks into plain messages. The finished
 * calls become tagged text in a user message, and the reply's own text follows as an assistant
 * message unless it is blank. Results appear in their short form.
 */
import type { ProviderMessage, ToolEventContent } from "../../../../contract";
import type { AssistantMessage } from "../../../chat";
import { jsonText } from "../../tools/jsonText";
import { eventsOf } from "../../tools/replySegments";
import { getChatTextContent } from "../text/messageText";
import { readCall } from "./toolEvents";

const describeCall = (event: ToolEventContent): string =>
  [
    `<prior_tool_use by="assistant" tool="${event.toolName || "unknown"}" id="${event.toolCallId ?? ""}">`,
    "<args>",
    jsonText(event.payload?.args ?? {}),
    "</args>",
    "<result>",
    readCall(event).short,
    "</result>",
    "</prior_tool_use>",
  ].join("\n");

/** Writes an old reply, whose calls have no ids. They are described as text. */
export function emitLegacyToolHistory(message: AssistantMessage): ProviderMessage[] {
  // Only result events count, so a call's other events don't describe it twice.
  const calls = eventsOf(message.messageData.responseContent ?? []).filter(
    ({ eventType, synthetic }) => eventType === "result" && !synthetic,
  );
  const text = getChatTextContent(message, null, { excludeToolContent: true });
  return [
    { role: "user", content: calls.map(describeCall).join("\n") },
    ...(text.trim() ? [{ role: "assistant" as const, content: text }] : []),
  ];
}
