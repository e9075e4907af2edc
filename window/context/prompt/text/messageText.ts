/*
 * Turns a stored message into one plain text. A compact message gives its summary, a user's
 * message the text of one variant, and a reply its segments, rendered one by one, joined with
 * newlines and then cleaned as a whole. Tool results and edits become tagged blocks, or nothing if
 * the options exclude them. `segmentToPromptText` is a separate way in for a single segment and
 * does its own cleaning, since it doesn't pass through `getChatTextContent`.
 */
import {
  type ChatMessage,
  type FileEditContent,
  isRecord,
  type ResponseContentItem,
  type ToolEventContent,
  type UserMessageVariant,
} from "../../../../contract";
import { isCompactMessage, isUserMessage } from "../../../chat";
import { jsonText } from "../../tools/jsonText";
import { segmentText } from "../../tools/replySegments";
import type { BranchSelections } from "../types";
import { cleanAssistantText } from "./cleanText";

/** Converts stored messages into text for prompts and estimates. */

/**
 * The version of a user's message that the shown reply answers. For images and files,
 * `resolveUserMessageVariant` has a slightly different rule, on which stored chats rely.
 */
export function selectUserVariant(
  message: ChatMessage,
  selections?: BranchSelections | null,
): UserMessageVariant | undefined {
  if (!isUserMessage(message)) return undefined;
  const variants = message.messageData.variants ?? {};
  const chosen = selections?.[message.id];
  // The selection counts only if a variant is stored under the chosen id. Otherwise the variant
  // marked as default is taken, then the first one. With only `original` stored and no default,
  // the result is `original`; with no variants at all, it is undefined.
  return (
    (chosen && variants[chosen]) ||
    Object.values(variants).find(({ isDefault }) => isDefault) ||
    Object.values(variants)[0]
  );
}

export interface MessageTextOptions {
  /** leaves out tool calls and edits */
  excludeToolContent?: boolean;
}

export function getChatTextContent(
  message: ChatMessage,
  selections?: BranchSelections | null,
  options: MessageTextOptions = {},
): string {
  // This check comes first because a compact message isn't a user's message and has no
  // `responseContent`, so the code for replies would turn it into an empty text.
  if (isCompactMessage(message)) return message.messageData.compactText;
  if (isUserMessage(message)) {
    const variant = selectUserVariant(message, selections);
    // An override that is an empty string still wins, since `??` passes over only null and
    // undefined.
    return variant?.llmTextOverride ?? variant?.text ?? "";
  }
  const { responseContent } = message.messageData as { responseContent?: ResponseContentItem[] };
  // A segment that renders as nothing still adds its newline: `a`, an excluded edit and `b` become
  // `a\n\nb` before the cleaning.
  return cleanAssistantText(
    (responseContent ?? []).map((segment) => renderSegment(segment, options)).join("\n"),
  );
}

function renderSegment(segment: ResponseContentItem, { excludeToolContent }: MessageTextOptions): string {
  switch (segment.type) {
    case "file_edit":
      return excludeToolContent ? "" : fullFileEdit(segment.content);
    case "tool_event": {
      const event = segment.content;
      // A call appears only through its result event, which carries arguments and output together.
      // Its other events and synthetic ones give no text.
      const isShown = !excludeToolContent && !event.synthetic && event.eventType === "result";
      return isShown ? renderToolCall(event) : "";
    }
    default:
      return renderPlainSegment(segment);
  }
}

const codeText = (content: unknown): string => {
  if (typeof content === "string") return content;
  return isRecord(content) && typeof content.text === "string" ? content.text : "";
};

export function renderPlainSegment(segment: ResponseContentItem): string {
  // Thoughts aren't part of the answer. They are sent in a separate field.
  if (segment.type === "reasoning_block") return "";
  if (segment.type === "code_block") {
    // If the content is a bare string, `language` falls back to empty and the fence opens without
    // one.
    const { language = "" } = segment.content;
    return `\`\`\`${language}\n${codeText(segment.content)}\n\`\`\``;
  }
  if (segment.type === "terminal_command") return `\`\`\`terminal\n${codeText(segment.content)}\n\`\`\``;
  return segmentText(segment);
}

const fullFileEdit = ({ filepath, editContent }: FileEditContent): string =>
  `<file_edit path="${filepath || "unknown"}">\n${editContent ?? ""}\n</file_edit>`;

function renderToolCall({ toolName, payload }: ToolEventContent): string {
  const name = toolName || "unknown";
  // Empty values are passed over here, so an empty `raw` gives way to `result`, and that to
  // `summary`.
  const result = payload?.raw || payload?.result || payload?.summary || "";
  return [
    `<tool_call name="${name}">`,
    jsonText(payload?.args ?? {}),
    "</tool_call>",
    `<tool_result name="${name}">`,
    typeof result === "string" ? result : jsonText(result),
    "</tool_result>",
  ].join("\n");
}

/** The text of a segment that is neither a tool call nor an edit. */
export function segmentToPromptText(segment: ResponseContentItem): string {
  // Thoughts keep their text here, while `renderPlainSegment` drops them, so they must not reach
  // the default case.
  switch (segment.type) {
    case "raw_text":
    case "reasoning_block":
      return cleanAssistantText(segmentText(segment));
    default:
      return renderPlainSegment(segment);
  }
}
