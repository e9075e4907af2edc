import type {
  LanguageModelV3FilePart,
  LanguageModelV3ReasoningPart,
  LanguageModelV3TextPart,
  LanguageModelV3ToolCallPart,
  LanguageModelV3ToolResultOutput,
  LanguageModelV3ToolResultPart,
} from "@ai-sdk/provider";
import type { ContentBlock } from "../../../contract";
import type { ModelMessage } from "../modelCall";
import { type MediaBlock, mediaPart } from "./mediaPart";
import { stateFor } from "./providerState";
import type { Reader } from "./reader";
import type { MediaFolder } from "./readMedia";
import { wireToolName } from "./toolName";

export type MessagePart =
  | LanguageModelV3TextPart
  | LanguageModelV3FilePart
  | LanguageModelV3ReasoningPart
  | LanguageModelV3ToolCallPart
  | LanguageModelV3ToolResultPart;

type ToolResult = Extract<ContentBlock, { type: "tool_result" }>;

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
        parts.push(...(await resultParts(block, reader, mediaFolder)));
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

const isMedia = (block: ContentBlock): block is MediaBlock => /^(image|video|file)$/.test(block.type);

async function resultParts(
  block: ToolResult,
  reader: Reader,
  mediaFolder: MediaFolder,
): Promise<MessagePart[]> {
  const blocks =
    Array.isArray(block.content) && block.content.every((inner) => typeof inner?.type === "string");
  const content: ContentBlock[] = blocks
    ? (block.content as ContentBlock[])
    : [
        {
          type: "text",
          text: typeof block.content === "string" ? block.content : JSON.stringify(block.content),
        },
      ];
  const shown = await Promise.all(
    content.map((inner) =>
      isMedia(inner)
        ? mediaPart(inner, reader, mediaFolder)
        : { type: "text" as const, text: inner.type === "text" ? inner.text : JSON.stringify(inner) },
    ),
  );
  const files = shown.filter((part) => part.type === "file");
  const text = shown
    .filter((part) => part.type === "text")
    .map((part) => part.text)
    .join("\n");
  if (!reader.tools) return [{ type: "text", text: `[Result of the tool]\n${text}` }, ...files];

  const result = (output: LanguageModelV3ToolResultOutput): LanguageModelV3ToolResultPart => ({
    type: "tool-result",
    toolCallId: block.tool_use_id,
    toolName: "",
    output,
  });
  const textOrNothing = text.trim() ? text : "(no output)";
  if (!files.length) return [result({ type: block.is_error ? "error-text" : "text", value: textOrNothing })];
  // Tool messages of chat completions hold text only; the files follow as the user's.
  if (reader.protocol === "openai-chat-completions")
    return [result({ type: "text", value: text.trim() ? text : "(the file follows)" }), ...files];
  return [
    result({
      type: "content",
      value: [
        ...(text.trim() ? [{ type: "text" as const, text }] : []),
        ...files.map((file) => ({
          type: file.mediaType.startsWith("image/") ? ("image-data" as const) : ("file-data" as const),
          mediaType: file.mediaType,
          data: file.data as string,
        })),
      ],
    }),
  ];
}
