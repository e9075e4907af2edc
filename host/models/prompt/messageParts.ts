import type {
  LanguageModelV3FilePart,
  LanguageModelV3ReasoningPart,
  LanguageModelV3TextPart,
  LanguageModelV3ToolCallPart,
  LanguageModelV3ToolResultPart,
} from "@ai-sdk/provider";
import type { ContentBlock } from "../../../contract";
import type { ModelMessage } from "../modelCall";
import { mediaPart } from "./mediaPart";
import { stateFor } from "./providerState";
import type { Reader } from "./reader";
import type { MediaFolder } from "./readMedia";
import { wireToolName } from "./toolName";
import { toolResultParts } from "./toolResultParts";

export type MessagePart =
  | LanguageModelV3TextPart
  | LanguageModelV3FilePart
  | LanguageModelV3ReasoningPart
  | LanguageModelV3ToolCallPart
  | LanguageModelV3ToolResultPart;

/** One message in the parts that its reader takes, blank texts left out. */
export async function messageParts(
  message: ModelMessage,
  reader: Reader,
  mediaFolder: MediaFolder,
): Promise<MessagePart[]> {
  const blocks: ContentBlock[] =
    typeof message.content === "string" ? [{ type: "text", text: message.content }] : message.content;
  const state = stateFor(message.providerState, reader);
  const parts: MessagePart[] = [];
  let calls = 0;
  for (const block of blocks)
    switch (block.type) {
      case "text":
        if (block.text.trim()) parts.push(textPart(block));
        break;
      case "tool_use": {
        if (!reader.tools) {
          parts.push({
            type: "text",
            text: `[Used the tool ${block.name}: ${JSON.stringify(block.input)}]`,
          });
          break;
        }
        const call = state?.calls[block.id];
        // what was thought before the first call began the whole answer, its text included
        if (call) parts.splice(calls ? parts.length : 0, 0, ...call.thoughtBefore);
        parts.push({
          type: "tool-call",
          toolCallId: block.id,
          toolName: wireToolName(block.name),
          input: block.input ?? {},
          providerOptions: call?.options,
        });
        calls++;
        break;
      }
      case "tool_result":
        parts.push(...(await toolResultParts(block, reader, mediaFolder)));
        break;
      case "image":
      case "video":
      case "file":
        parts.push(await mediaPart(block, reader, mediaFolder));
    }
  if (reader.protocol !== "openai-chat-completions") return parts;
  const spoken = parts.filter((part) => part.type !== "reasoning");
  if (!calls || !reader.reasoningWithCalls) return spoken;
  const thought = parts.map((part) => (part.type === "reasoning" ? part.text : "")).join("");
  return [{ type: "reasoning", text: thought || message.reasoning_content || "..." }, ...spoken];
}

const textPart = ({
  text,
  cache_control,
}: Extract<ContentBlock, { type: "text" }>): LanguageModelV3TextPart => ({
  type: "text",
  text,
  ...(cache_control && { providerOptions: { anthropic: { cacheControl: { type: "ephemeral" } } } }),
});
