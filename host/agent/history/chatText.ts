/*
 * Turns a conversation into plain text for reading and searching, one string for each message on
 * the active branch, in branch order. Messages for which `messageText` returns an empty string are
 * dropped.
 */
import {
  type AssistantMessageData,
  type ChatMessage,
  type ConversationSnapshot,
  summarizeToolArgs,
  type UserMessageData,
} from "../../../contract";

export function chatText({ messages, activeBranchPath }: ConversationSnapshot): string[] {
  const byId = new Map(messages.map((message) => [message.id, message]));
  return activeBranchPath.flatMap((id) => {
    const message = byId.get(id);
    const text = message && messageText(message);
    return text ? [text] : [];
  });
}

function messageText(message: ChatMessage): string {
  if (message.isUser) {
    const { variants } = message.messageData as UserMessageData;
    // Without an `original`, the first variant counts. With no variant at all, `User: ` remains,
    // which isn't empty, so the message is kept.
    return `User: ${(variants.original ?? Object.values(variants)[0])?.text ?? ""}`;
  }
  if (message.isCompact) return "";
  const said = (message.messageData as AssistantMessageData).responseContent.flatMap((segment) => {
    if (segment.type === "raw_text") return [segment.content.trim()];
    if (segment.type !== "tool_event") return [];
    const { toolName, payload } = segment.content;
    return [`[${toolName} ${summarizeToolArgs(toolName, payload.args)}]`];
  });
  return said.length ? `Assistant: ${said.join("\n")}` : "";
}
