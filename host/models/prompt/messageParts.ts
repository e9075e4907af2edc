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
import { withPhases } from "./phases";
import { type ProviderState, stateFor } from "./providerState";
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

/**
 * Turns a message of the conversation into the parts that the AI SDK sends. `reader` describes the model that gets
 * them.
 */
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
        parts.push(textPart(block));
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
        // The model's reasoning for its first call comes before the text of the answer, since the model wrote it first.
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
  const phased = message.role === "assistant" ? withPhases(parts, state?.texts, reader) : parts;
  const filled = phased.filter((part) => part.type !== "text" || part.text.trim());
  if (reader.protocol !== "openai-chat-completions") return filled;
  const spoken = filled.filter((part) => part.type !== "reasoning");
  return spoken.length ? [...chatReasoningPart(message, state, calls > 0, reader), ...spoken] : [];
}

/**
 * An earlier answer of the model can be sent back with its reasoning. The chat completions protocol has special fields
 * for that. This returns a part without text that holds these fields, or nothing if the reasoning isn't sent.
 */
function chatReasoningPart(
  { reasoning_content: told }: ModelMessage,
  state: ProviderState | undefined,
  hasCalls: boolean,
  { reasoning }: Reader,
): LanguageModelV3ReasoningPart[] {
  const fields =
    reasoning === "always" || (reasoning === "as it came" && hasCalls) ? { ...state?.chatReasoning } : {};
  if (reasoning === "always" && (fields.reasoning || told))
    fields.reasoning_content ??= fields.reasoning ?? told;
  if (!Object.keys(fields).length) return [];
  return [{ type: "reasoning", text: "", providerOptions: { openaiCompatible: fields } }];
}

const textPart = ({
  text,
  cache_control,
}: Extract<ContentBlock, { type: "text" }>): LanguageModelV3TextPart => ({
  type: "text",
  text,
  ...(cache_control && { providerOptions: { anthropic: { cacheControl: { type: "ephemeral" } } } }),
});
