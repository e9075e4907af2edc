/*
 * Turns a reply into text for the clipboard. Text that was split up is merged first, then each
 * content item becomes a few lines, and the joined result is tidied. Items end with an empty line
 * to keep them apart, and `tidy` removes the surplus.
 */
import {
  type AssistantMessageData,
  type ChatMessage,
  type ReasoningPart,
  type ResponseContentItem,
  stripThinkTags,
} from "../../../contract";
import { toDisplayText } from "../../edits";
import { readLines } from "../markdown/readLines";
import { withCodeInText } from "../reply/codeInText";
import { mergeSplitTextFragments } from "../reply/displayItems";

interface MarkdownOptions {
  includeReasoning?: boolean;
  includeFileEdits?: boolean;
}

/** Replaces several blank lines with one, except in code. */
function tidy(text: string): string {
  // True after a blank line outside code. Three such lines in a row shrink to one, while blank
  // lines in code are kept and reset the flag.
  let isAfterBlank = false;
  const lines = Array.from(readLines(text)).filter(({ isBlank, isCode }) => {
    const isNeedless = isAfterBlank && isBlank && !isCode;
    isAfterBlank = isBlank && !isCode;
    return !isNeedless;
  });
  return lines
    .map((line) => line.text)
    .join("\n")
    .trim();
}

/**
 * A thought with a header and a body gives two lines; empty ones are left out.
 */
const thoughtLines = (thoughts: readonly ReasoningPart[] = []): string[] =>
  thoughts.flatMap(({ header, body }) => [header, body].filter((line): line is string => Boolean(line)));

/** Removes the tags of file blocks, except those with a file name and a description. */
const withoutBareFileTags = (text: string): string =>
  text.replace(/<file\b[^>]*>/gi, (tag) =>
    /\bname="[^"]*"/.test(tag) && /\bdescription="[^"]*"/.test(tag) ? tag : "",
  );

function formatMessageAsMarkdown(
  message: ChatMessage,
  { includeReasoning = true, includeFileEdits = true }: MarkdownOptions = {},
): string {
  if (message.isUser) return "";
  const { responseContent = [], reasoningData } = message.messageData as AssistantMessageData;
  const thoughts = thoughtLines(reasoningData?.reasoningText);
  const lines = includeReasoning && thoughts.length > 0 ? ["REASONING", ...thoughts, ""] : [];
  // `withCodeInText` is needed because `linesOf` has no case for code blocks and would drop them.
  for (const item of mergeSplitTextFragments(withCodeInText(responseContent)))
    lines.push(...linesOf(item, { includeReasoning, includeFileEdits }));
  return tidy(lines.join("\n"));
}

function linesOf(item: ResponseContentItem, include: Required<MarkdownOptions>): string[] {
  switch (item.type) {
    case "raw_text":
      // Without a blank line, the next text would continue this one's last paragraph or list item.
      return [withoutBareFileTags(stripThinkTags(toDisplayText(item.content)).trim()), ""];
    case "file_edit": {
      if (!include.includeFileEdits) return [];
      const { filepath, filename, editDescription, editContent } = item.content;
      const title = `FILE EDIT: ${filepath || filename || "file"}`;
      return [editDescription ? `${title} — ${editDescription}` : title, editContent, ""];
    }
    case "reasoning_block": {
      // Thoughts within the content keep their place among the texts and get no REASONING title.
      const thoughts = include.includeReasoning ? thoughtLines(item.content.reasoningText) : [];
      return thoughts.length > 0 ? [...thoughts, ""] : [];
    }
    default:
      return [];
  }
}

/** A reply as text for the clipboard. */
export function copyableReply(message: ChatMessage, includeFileEdits: boolean): string {
  const text = formatMessageAsMarkdown(message, { includeFileEdits });
  // Each match ends at the nearest closing tag, so text between two file blocks survives. Removing
  // a block can leave blank lines next to each other, hence the second `tidy`.
  return includeFileEdits ? text : tidy(text.replace(/<file[\s\S]*?<\/file>/gi, ""));
}
