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
import { unmadeEditsIn } from "../../tools/unmadeEdits";
import type { BranchSelections } from "../types";
import { cleanAssistantText } from "./cleanText";

/** The one text that stands for a stored message in prompts and estimates. */

/** The text that the shown reply was made from. Its pictures are chosen by another rule, which stored chats rely on. */
export function selectUserVariant(
  message: ChatMessage,
  selections?: BranchSelections | null,
): UserMessageVariant | undefined {
  if (!isUserMessage(message)) return undefined;
  const variants = message.messageData.variants ?? {};
  const chosen = selections?.[message.id];
  return (
    (chosen && variants[chosen]) ||
    Object.values(variants).find(({ isDefault }) => isDefault) ||
    Object.values(variants)[0]
  );
}

export interface MessageTextOptions {
  /** names code, commands and edits in place of showing them */
  condensed?: boolean;
  /** leaves out what went through tools */
  excludeToolContent?: boolean;
  condenseFileEdits?: boolean;
  /** names an edit in its short form */
  labelEdit?(edit: FileEditContent): string;
  /** edits that a summary of the reply's older part tells of */
  intraTurnCoveredIds?: ReadonlySet<string>;
}

export function getChatTextContent(
  message: ChatMessage,
  selections?: BranchSelections | null,
  options: MessageTextOptions = {},
): string {
  if (isCompactMessage(message)) return message.messageData.compactText;
  if (isUserMessage(message)) {
    const variant = selectUserVariant(message, selections);
    return variant?.llmTextOverride ?? variant?.text ?? "";
  }
  const { responseContent } = message.messageData as { responseContent?: ResponseContentItem[] };
  const isUnmade = unmadeEditsIn(responseContent ?? []);
  return cleanAssistantText(
    (responseContent ?? [])
      .map((segment) => (isUnmade(segment) ? "" : renderSegment(segment, options)))
      .join("\n"),
  );
}

function renderSegment(segment: ResponseContentItem, options: MessageTextOptions): string {
  switch (segment.type) {
    case "file_edit": {
      const { toolCallId = "" } = segment.content;
      if (options.excludeToolContent) return "";
      const isCondensed =
        options.condensed || options.condenseFileEdits || options.intraTurnCoveredIds?.has(toolCallId);
      if (!isCondensed) return fullFileEdit(segment.content);
      return (options.labelEdit ?? fileEditLabel)(segment.content);
    }
    case "tool_event": {
      const event = segment.content;
      const isShown = !options.excludeToolContent && !event.synthetic && event.eventType === "result";
      return isShown ? renderToolCall(event) : "";
    }
    default:
      return renderPlainSegment(segment, options.condensed);
  }
}

const codeText = (content: unknown): string => {
  if (typeof content === "string") return content;
  return isRecord(content) && typeof content.text === "string" ? content.text : "";
};

export function renderPlainSegment(segment: ResponseContentItem, isCondensed = false): string {
  // What was thought wasn't said; it goes along in a field of its own.
  if (segment.type === "reasoning_block") return "";
  if (segment.type === "code_block") {
    const { language = "" } = segment.content;
    return isCondensed ? `[Code: ${language}]` : `\`\`\`${language}\n${codeText(segment.content)}\n\`\`\``;
  }
  if (segment.type === "terminal_command")
    return isCondensed ? "[Terminal command]" : `\`\`\`terminal\n${codeText(segment.content)}\n\`\`\``;
  return segmentText(segment);
}

export const fileEditLabel = ({ filepath }: FileEditContent): string =>
  `[File edited: ${filepath || "unknown"}]`;

export const fullFileEdit = ({ filepath, editContent }: FileEditContent): string =>
  `<file_edit path="${filepath || "unknown"}">\n${editContent ?? ""}\n</file_edit>`;

function renderToolCall({ toolName, payload }: ToolEventContent): string {
  const name = toolName || "unknown";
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

/** One segment beside tool calls and edits. */
export function segmentToPromptText(segment: ResponseContentItem, isCondensed = false): string {
  switch (segment.type) {
    case "raw_text":
    case "reasoning_block":
      return cleanAssistantText(segmentText(segment));
    default:
      return renderPlainSegment(segment, isCondensed);
  }
}
