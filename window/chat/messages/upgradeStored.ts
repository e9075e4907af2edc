/*
 * Turns attachments and replies stored in old shapes into the current ones. A user message has its
 * attachments checked one by one, while a reply that seems to contain file edits is joined back
 * into plain text and parsed again. Neither path changes its input, and a message that needs
 * nothing comes back as the same object.
 */
import type {
  AssistantMessageData,
  ChatMessage,
  FileAttachment,
  ResponseContentItem,
} from "../../../contract";
import { LogCategory, logger } from "../../core";
import { needs } from "../needs";
import { isUserMessage } from "./messageKinds";
import { convertBlocksToSegments } from "./segments";

/** Converts messages that older versions stored into the current format. */

const OLD_ATTACHMENT_KEYS = ["fileName", "media_type", "mime", "size", "dataURL", "url"];

/**
 * The presence of an old key is enough, even without a value. An upgraded attachment has none of
 * these keys, so it isn't converted twice.
 */
const isOldAttachment = (file: FileAttachment): boolean => OLD_ATTACHMENT_KEYS.some((key) => key in file);

function upgradeAttachment(file: FileAttachment): FileAttachment {
  const old: Record<string, unknown> = { ...file };
  // Skips null, undefined and empty strings, but not 0. With only fileName "a.png" and mime
  // "image/png", the result has that name and type, an empty path and the size 0.
  const first = <T>(...values: unknown[]): T => values.find((value) => value != null && value !== "") as T;
  return {
    name: first(old.name, old.fileName, "attachment.pdf"),
    path: first(old.path) ?? "",
    fileType: first(old.fileType, old.media_type, old.mime, old.type, "application/pdf"),
    fileSize: first(old.fileSize, old.size, 0),
    dataUrl: first(old.dataUrl, old.dataURL, old.url),
    mediaRef: file.mediaRef,
  };
}

/** A stored reply with one of these texts may contain file edits that were stored as plain text. */
const EDIT_TAGS = [
  "<file",
  "<Architecture Overview>",
  "<Task Sequencing>",
  "<Task Detailing>",
  "<Quality Assurance>",
  "<Impact Analysis>",
  "<Updated Architecture>",
  "<Updated Task Plan>",
  "<QA Updates>",
  "<Test Strategy>",
  "<Test Task List>",
  "<Test Specifications>",
  "<Test Execution>",
];

const fenced = (language: string, text: string): string => `\`\`\`${language}\n${text}\n\`\`\``;

function segmentText(segment: ResponseContentItem): string {
  if (segment.type === "raw_text") return segment.content;
  if (segment.type === "code_block") return fenced(segment.content.language, segment.content.text);
  if (segment.type === "terminal_command") return fenced("terminal", segment.content.text);
  return "";
}

function reparseEdits(segments: ResponseContentItem[]): ResponseContentItem[] | undefined {
  const mayHoldEdits = segments.some(
    (segment) => segment.type === "raw_text" && EDIT_TAGS.some((tag) => segment.content.includes(tag)),
  );
  // A reply that already has a file edit is left alone, so an upgraded one isn't parsed again.
  if (!mayHoldEdits || segments.some(({ type }) => type === "file_edit")) return undefined;
  // Joined without a separator, so that an edit spread over several segments becomes whole again.
  const text = segments.map(segmentText).join("");
  // The other tags get a reply past the first check, but without this one it isn't parsed.
  if (!text.includes("<file")) return undefined;
  try {
    const parsed = convertBlocksToSegments(needs.parseResponseText(text));
    // If parsing finds no file edit, the stored segments stay.
    return parsed.some(({ type }) => type === "file_edit") ? parsed : undefined;
  } catch (error) {
    logger.warn(
      LogCategory.CHAT_STORE,
      "[_restoreChatMessages] Reparsing message for segments failed: {}",
      String(error),
    );
    return undefined;
  }
}

/** Returns the message in the current format, or the same object if it already has that format. */
export function upgradeStoredMessage(message: ChatMessage): ChatMessage {
  if (isUserMessage(message)) {
    const { fileAttachments } = message.messageData;
    if (!Array.isArray(fileAttachments) || !fileAttachments.some(isOldAttachment)) return message;
    const upgraded = fileAttachments.map((file) => (isOldAttachment(file) ? upgradeAttachment(file) : file));
    return { ...message, messageData: { ...message.messageData, fileAttachments: upgraded } };
  }
  const data = message.messageData as AssistantMessageData;
  // False for a reply without a segment list, undefined if there is nothing to upgrade; both leave
  // the message as it is.
  const responseContent = Array.isArray(data.responseContent) && reparseEdits(data.responseContent);
  if (!responseContent) return message;
  logger.info(LogCategory.CHAT_STORE, "Found file edits in the stored text of message {}", message.id);
  return { ...message, messageData: { ...data, responseContent } };
}
