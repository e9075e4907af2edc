/*
 * Builds the prompt content from which one assistant reply is summarised: a head that lists the
 * tools that ran, the calls with their results, and the reply's text. Only tool events of type
 * "result" count as calls. For a model that can't see, everything is joined into one text block
 * and media in results become stubs. For a model that can, the segments are walked in order, and
 * the text gathered so far is closed into a block before each picture. Both ways render a call
 * alike and end with the same closing text.
 */
import type { ContentBlock, MediaSource, ResponseContentItem, ToolEventContent } from "../../../../contract";
import type { AssistantMessage } from "../../../chat";
import { supportedImageMime } from "../../prompt/attachments/imageBlocks";
import { getChatTextContent } from "../../prompt/text/messageText";
import { chatsDirSegments } from "../../tools/chatFolders";
import { jsonText } from "../../tools/jsonText";
import { buildAttachmentStubText } from "../../tools/mediaStubs";
import {
  type ExtractedImage,
  extractImagesFromToolResult,
  stubMediaInToolResult,
} from "../../tools/resultImages";
import { isToolResultError } from "../../tools/toolErrors";
import { ASSISTANT_PROMPT_END, beginAssistantPrompt } from "./messageSummaryPrompts";

/** A reply as the summariser of single messages reads it, with its pictures where the model can see. */

const resultEvent = (segment: ResponseContentItem): ToolEventContent | undefined =>
  segment.type === "tool_event" && segment.content.eventType === "result" ? segment.content : undefined;

const LONGEST_COMMAND = 50;

/**
 * The first value that isn't empty describes the call: file_path, path, command, then pattern. A
 * command of 60 characters is shown as its first 50 and "...".
 */
function describeTool({ toolName, payload }: ToolEventContent): string {
  const { file_path, path, command, pattern } = payload?.args ?? {};
  const text = String(command ?? "");
  const shown = text.length > LONGEST_COMMAND ? `${text.slice(0, LONGEST_COMMAND)}...` : text;
  const about = file_path || path || shown || (pattern ? `pattern "${pattern}"` : "");
  return `- ${toolName}${about ? `: ${about}` : ""}${isToolResultError(payload) ? " [FAILED]" : ""}`;
}

/**
 * Only null and undefined fall through to the next field, so an empty string in raw is used as it
 * is. The registry's reader prefers result to raw instead.
 */
const resultOf = ({ payload }: ToolEventContent): unknown =>
  payload?.raw ?? payload?.result ?? payload?.summary ?? "";

/**
 * Strings are returned without going through JSON, which would add quotes and escapes to them.
 */
function stubbedText(result: unknown): string {
  const stubbed = Array.isArray(result) ? result.map(stubMediaInToolResult) : stubMediaInToolResult(result);
  return typeof stubbed === "string" ? stubbed : jsonText(stubbed);
}

function renderToolCallPair({ toolName, payload }: ToolEventContent, result: string): string {
  const args: unknown = payload?.args ?? {};
  return [
    `<tool_call name="${toolName}">`,
    typeof args === "string" ? args : jsonText(args),
    "</tool_call>",
    `<tool_result name="${toolName}">`,
    result,
    "</tool_result>",
  ].join("\n");
}

export function replySummaryContent(message: AssistantMessage, canSee: boolean): ContentBlock[] {
  const segments = message.messageData.responseContent ?? [];
  const events = segments.flatMap((segment) => resultEvent(segment) ?? []);
  const head = beginAssistantPrompt(events.map(describeTool));
  if (canSee) return withPictures(message, segments, head);
  const pairs = events.map((event) => renderToolCallPair(event, stubbedText(resultOf(event))));
  // The pairs already hold the tool content, so it's left out of the text here to avoid giving it
  // twice.
  const text = getChatTextContent(message, null, { excludeToolContent: pairs.length > 0 });
  return [{ type: "text", text: head + [...pairs, text].join("\n") + ASSISTANT_PROMPT_END }];
}

/** Each picture follows the result that it came with. */
function withPictures(
  message: AssistantMessage,
  segments: readonly ResponseContentItem[],
  head: string,
): ContentBlock[] {
  const blocks: ContentBlock[] = [];
  let parts: string[] = [];
  // Moves the gathered parts into one text block and empties them. Blank text makes no block.
  const close = (end = "") => {
    const text = parts.join("\n") + end;
    if (text.trim()) blocks.push({ type: "text", text });
    parts = [];
  };
  for (const segment of segments) {
    const event = resultEvent(segment);
    if (!event) {
      // A tool event that isn't a result adds nothing, since the call is rendered together with
      // its result.
      if (segment.type === "tool_event") continue;
      // The copy holds just this segment, so the text comes out piece by piece in its place among
      // the results. The message itself isn't changed.
      const alone = { ...message, messageData: { ...message.messageData, responseContent: [segment] } };
      parts.push(getChatTextContent(alone));
      continue;
    }
    const result = resultOf(event);
    const images = extractImagesFromToolResult(result);
    if (images.length === 0) parts.push(renderToolCallPair(event, stubbedText(result)));
    for (const image of images) {
      // A result with two pictures is rendered twice, each time announcing a different picture.
      parts.push(renderToolCallPair(event, `${announce(image)}\n${stubbedText(result)}`));
      const source = sourceOf(image);
      if (!source) continue;
      close();
      blocks.push({ type: "image", source });
    }
  }
  close(ASSISTANT_PROMPT_END);
  // The head is merged into the first text block, and gets a block of its own only if a picture
  // comes first.
  const [first, ...rest] = blocks;
  return first.type === "text"
    ? [{ ...first, text: head + first.text }, ...rest]
    : [{ type: "text", text: head }, ...blocks];
}

/**
 * Sizes are rounded to whole kilobytes but never to 0: 300 bytes give 1, and 2560 bytes give 3.
 */
const announce = ({ fileName, mimeType, fileSize }: ExtractedImage): string =>
  buildAttachmentStubText({
    kind: "image",
    label: fileName ?? "image",
    mimeType,
    sizeKb: fileSize === undefined ? undefined : Math.max(1, Math.round(fileSize / 1024)),
    hint: "attached-below",
  });

/** The host reads a picture of the chat from its file; any other goes along. */
function sourceOf({ filePath = "", mimeType, base64Data }: ExtractedImage): MediaSource | undefined {
  const media_type = supportedImageMime(mimeType) ?? "image/png";
  // The part before the chats folder is the project path. What follows "chat-", such as
  // "7/media/a.png", gives the chat id "7" and the media reference "a.png". Without that folder in
  // the path, rest is undefined and the inline data is tried.
  const [projectPath, rest] = filePath.split(`/${chatsDirSegments().join("/")}/chat-`);
  const [, chatId, mediaRef] = /^([^/]+)\/media\/(.+)$/.exec(rest ?? "") ?? [];
  if (mediaRef) return { type: "file_ref", projectPath, chatId, mediaRef, media_type };
  return base64Data ? { type: "base64", media_type, data: base64Data } : undefined;
}
