import type { AssistantMessageData, ResponseContentItem, ToolEventContent } from "../../../contract";
import { chatStore, isCompactMessage } from "../../chat";
import { toolCallIdOf } from "./toolCallIds";

/**
 * Puts a tool's result into the chat's last reply, for a call that was answered after its turn had ended.
 * In memory only: the model hears of it in a message of its own. False when there is no reply.
 */
export function applyToolOutputToMessage(
  chatId: string,
  toolCallId: string,
  toolName: string,
  toolInput: Record<string, unknown>,
  output: unknown,
  isError: boolean,
): boolean {
  const { _messagesBySession, setMessages } = chatStore.getState();
  const messages = _messagesBySession.get(chatId) ?? [];
  const index = messages.findLastIndex((message) => !message.isUser && !isCompactMessage(message));
  if (index < 0) return false;
  const reply = messages[index];
  const data = reply.messageData as AssistantMessageData;

  const withResult = <Content extends ToolEventContent>(content: Content): Content =>
    toolCallIdOf(content) === toolCallId
      ? {
          ...content,
          eventType: "result",
          payload: { ...content.payload, output, result: { output, success: !isError } },
        }
      : content;
  const answer = (segment: ResponseContentItem): ResponseContentItem => {
    if (segment.type === "tool_event") return { ...segment, content: withResult(segment.content) };
    if (segment.type !== "tool_group") return segment;
    const tools = segment.content.tools.map((tool) => ({ ...tool, data: withResult(tool.data) }));
    return { ...segment, content: { ...segment.content, tools } };
  };

  const { rawContentBlocks = [], toolResults = [] } = data;
  const hasCall = rawContentBlocks.some((block) => block.type === "tool_use" && block.id === toolCallId);
  const hasResult = toolResults.some((result) => result.tool_use_id === toolCallId);
  const messageData: AssistantMessageData = {
    ...data,
    responseContent: data.responseContent.map(answer),
    rawContentBlocks: hasCall
      ? rawContentBlocks
      : [...rawContentBlocks, { type: "tool_use", id: toolCallId, name: toolName, input: toolInput }],
    toolResults: hasResult
      ? toolResults
      : [
          ...toolResults,
          { type: "tool_result", tool_use_id: toolCallId, content: output, is_error: isError },
        ],
  };
  setMessages(chatId, messages.with(index, { ...reply, messageData }));
  return true;
}
