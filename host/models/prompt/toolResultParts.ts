import type {
  LanguageModelV3FilePart,
  LanguageModelV3TextPart,
  LanguageModelV3ToolResultOutput,
  LanguageModelV3ToolResultPart,
} from "@ai-sdk/provider";
import type { ContentBlock } from "../../../contract";
import { type MediaBlock, mediaPart } from "./mediaPart";
import type { Reader } from "./reader";
import type { MediaFolder } from "./readMedia";

type ToolResult = Extract<ContentBlock, { type: "tool_result" }>;
const LONGEST_CAPTION = 300;

type Shown = LanguageModelV3TextPart | LanguageModelV3FilePart;

/**
 * Turns the result of a tool into parts of a request to a model. The result can contain files, such as pictures. If the
 * model's protocol allows only text in a result, the files follow after it.
 */
export async function toolResultParts(
  { tool_use_id: toolCallId, content, is_error: isError }: ToolResult,
  reader: Reader,
  mediaFolder: MediaFolder,
): Promise<(Shown | LanguageModelV3ToolResultPart)[]> {
  const sight = { ...reader, images: reader.resultImages };
  const shown = await Promise.all(blocksOf(content).map((block) => showBlock(block, sight, mediaFolder)));
  const files = shown.filter((part) => part.type === "file");
  const text = shown.flatMap((part) => (part.type === "text" ? [part.text] : [])).join("\n");
  if (!reader.tools) return [{ type: "text", text: `[Result of the tool]\n${text}` }, ...files];

  const result = (output: LanguageModelV3ToolResultOutput): LanguageModelV3ToolResultPart => ({
    type: "tool-result",
    toolCallId,
    toolName: "",
    output,
  });
  const value = text.trim() ? text : files.length ? "(a file)" : "(no output)";
  if (!files.length) return [result({ type: isError ? "error-text" : "text", value })];
  if (reader.protocol === "openai-chat-completions") {
    const about = value.slice(0, LONGEST_CAPTION).replace(/\s+/g, " ").trim();
    return [result({ type: "text", value }), { type: "text", text: `[Of the result "${about}"]` }, ...files];
  }
  return [result({ type: "content", value: [{ type: "text", text: value }, ...files.map(embedded)] })];
}

/** A stored result can be anything. If it isn't a list of blocks, it becomes a single block of text. */
function blocksOf(content: unknown): ContentBlock[] {
  if (Array.isArray(content) && content.every((block) => typeof block?.type === "string")) return content;
  return [{ type: "text", text: typeof content === "string" ? content : JSON.stringify(content ?? null) }];
}

const isMedia = (block: ContentBlock): block is MediaBlock => /^(image|video|file)$/.test(block.type);

async function showBlock(block: ContentBlock, reader: Reader, mediaFolder: MediaFolder): Promise<Shown> {
  if (isMedia(block)) return mediaPart(block, reader, mediaFolder);
  return { type: "text", text: block.type === "text" ? block.text : JSON.stringify(block) };
}

const embedded = ({ mediaType, data }: LanguageModelV3FilePart) => ({
  type: mediaType.startsWith("image/") ? ("image-data" as const) : ("file-data" as const),
  mediaType,
  data: data as string,
});
