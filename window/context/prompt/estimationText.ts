/*
 * Produces the text that stands for each message when the chat's size is estimated. One function
 * narrows the history to the messages that count, and the other returns a function that gives the
 * text of a single message. Replies go through the same writer as the real prompt, so shortened
 * tool results are counted in their shortened form.
 */
import type { ChatMessage, FileAttachment, ProviderMessage } from "../../../contract";
import { TEXT_ATTACHMENT_MIMES } from "../../catalogue";
import {
  computeActiveBranchPath,
  isAssistantMessage,
  isCompactMessage,
  isUserMessage,
  resolveUserMessageVariant,
  type UserMessage,
} from "../../chat";
import { chatMediaRelPath } from "../tools/chatFolders";
import { jsonText } from "../tools/jsonText";
import { attachedFileRefTag, inlineAttachedFileText } from "./attachments/attachedFileTags";
import { extractedAttachmentText } from "./attachments/extractedText";
import { writeReply } from "./history/assistantTurn";
import { selectFullParts } from "./history/keptResults";
import { coveredIdsOf } from "./history/readBranch";
import { getChatTextContent } from "./text/messageText";
import type { BranchSelections } from "./types";

/** Texts from which the composer estimates the chat's size while the user types. */

/** The messages of the shown branch, without those that a summary replaces. */
export function getEffectiveChatHistoryForTokenCounting(
  messages: readonly ChatMessage[] | null | undefined,
  branchSelections?: BranchSelections | null,
): ChatMessage[] {
  if (!messages?.length) return [];
  const path = new Set(computeActiveBranchPath(messages, branchSelections ?? {}));
  const onBranch = messages.filter(({ id }) => path.has(id));
  // Just the summaries on the shown branch are consulted, so one on another branch hides nothing
  // here.
  const covered = coveredIdsOf(onBranch);
  return onBranch.filter(({ id }) => !covered.has(id));
}

export function createEstimator(
  history: readonly ChatMessage[],
  branchSelections?: BranchSelections | null,
  { chatId, activeAssistantMessageId }: { chatId?: string; activeAssistantMessageId?: string } = {},
): (message: ChatMessage) => string {
  // Which results stay in full depends on the whole list of replies, so this is worked out once
  // for the history and shared by all calls. A changed history needs a new estimator.
  const full = selectFullParts(history.filter(isAssistantMessage), { activeAssistantMessageId });
  return (message) => {
    if (isCompactMessage(message)) return message.messageData.compactText;
    if (isUserMessage(message)) return userText(message, branchSelections, chatId);
    return isAssistantMessage(message) ? writeReply(message, full).map(textOf).join("\n") : "";
  };
}

/**
 * Images and other block types add no text, and a message's reasoning_content isn't read, so
 * thoughts aren't counted.
 */
const textOf = ({ content }: ProviderMessage): string =>
  typeof content === "string"
    ? content
    : content
        .map((block) => {
          if (block.type === "text") return block.text;
          if (block.type === "tool_use") return `${block.name} ${jsonText(block.input)}`;
          return block.type === "tool_result" ? String(block.content) : "";
        })
        .join("\n");

function userText(
  message: UserMessage,
  selections: BranchSelections | null | undefined,
  chatId?: string,
): string {
  const { fileAttachments = [] } = resolveUserMessageVariant(message.messageData, selections?.[message.id]);
  // Empty texts are dropped before joining, so they add no line breaks.
  return [getChatTextContent(message, selections), ...fileAttachments.map((file) => fileText(file, chatId))]
    .filter(Boolean)
    .join("\n");
}

function fileText(file: FileAttachment, chatId: string | undefined): string {
  const { name, path = "", projectRelPath, mediaRef, textContent, fileSize = 0, fileType } = file;
  // Without a chatId, an extracted file falls through to its textContent below.
  if (file.extracted && chatId)
    return extractedAttachmentText(file, { chatId, supportsNativePdf: false, supportsImage: true }).join(
      "\n",
    );
  // A stored text file counts as a short reference rather than by its content. The original path
  // is passed on just when the file has no projectRelPath and is referred to by its place in the
  // chat's media.
  if (mediaRef && chatId && TEXT_ATTACHMENT_MIMES.includes(fileType?.toLowerCase())) {
    const reference = projectRelPath || chatMediaRelPath(chatId, mediaRef);
    return attachedFileRefTag(name, reference, fileSize, projectRelPath ? undefined : path.trim());
  }
  // A file without text, such as a plain image, counts as nothing.
  return textContent ? inlineAttachedFileText(name, textContent) : "";
}
