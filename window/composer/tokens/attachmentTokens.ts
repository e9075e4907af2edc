/*
 * Estimates the tokens that a message's attachments and images add, with text and images counted
 * apart. Each attachment is measured either as the text that stands for it or as an image, and the
 * results are summed. Nothing is cached here, so each call measures everything again.
 */
import type { FileAttachment, ModelCapabilities, ModelPreset } from "../../../contract";
import { TEXT_ATTACHMENT_MIMES } from "../../catalogue";
import {
  attachedFileRefTag,
  chatMediaRelPath,
  estimateImageTokens,
  estimateTokensForProvider,
  extractedAttachmentText,
  inlineAttachedFileText,
} from "../../context";

/** A placeholder for the chat's id in paths. Only the length of the path matters here. */
const CHAT_ID = "pending";
/**
 * Used just for extracted attachments; other text goes through the provider's estimate. The result
 * is rounded up, so 9 characters make 3 tokens.
 */
const CHARS_PER_TOKEN = 4;

interface AttachmentTokens {
  textTokens: number;
  imageTokens: number;
}

function estimateExtractedAttachmentTokens(
  attachment: FileAttachment,
  capabilities: ModelCapabilities = {},
): AttachmentTokens {
  if (!attachment.extracted) return { textTokens: 0, imageTokens: 0 };
  // Unknown capabilities are read in opposite ways: PDF support must be stated, while image
  // support is assumed unless it's denied.
  const lines = extractedAttachmentText(attachment, {
    chatId: CHAT_ID,
    supportsNativePdf: capabilities.supportsPdf === true,
    supportsImage: capabilities.supportsImage !== false,
  });
  return { textTokens: Math.ceil(lines.join("\n").length / CHARS_PER_TOKEN), imageTokens: 0 };
}

/**
 * The order of the checks decides what is counted: extracted content first, then inline text, then
 * a reference to a stored text file, and images last. Each attachment takes one branch, so it
 * isn't counted twice.
 */
async function tokensOf(attachment: FileAttachment, preset: ModelPreset): Promise<AttachmentTokens> {
  const { name, fileType, fileSize, mediaRef, textContent, dataUrl } = attachment;
  const ofText = (text: string) => ({
    textTokens: estimateTokensForProvider(text, preset.provider),
    imageTokens: 0,
  });
  if (attachment.extracted) return estimateExtractedAttachmentTokens(attachment, preset.capabilities);
  const path = mediaRef && chatMediaRelPath(CHAT_ID, mediaRef);
  if (textContent) return ofText(inlineAttachedFileText(name, textContent, path));
  if (path && TEXT_ATTACHMENT_MIMES.includes(fileType))
    return ofText(attachedFileRefTag(name, path, fileSize));
  // Files that get here and aren't images, or are images without any data or reference, count as
  // 0.
  const image = fileType.startsWith("image/") && (dataUrl || mediaRef);
  return { textTokens: 0, imageTokens: image ? await estimateImageTokens(image, preset) : 0 };
}

export async function countAttachmentTokens(
  attachments: readonly FileAttachment[],
  images: readonly string[],
  preset: ModelPreset,
): Promise<AttachmentTokens> {
  // One failing estimate makes the whole count fail; there are no partial sums.
  const files = await Promise.all(attachments.map((attachment) => tokensOf(attachment, preset)));
  const pictures = await Promise.all(images.map((image) => estimateImageTokens(image, preset)));
  const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
  return {
    textTokens: sum(files.map(({ textTokens }) => textTokens)),
    imageTokens: sum([...files.map(({ imageTokens }) => imageTokens), ...pictures]),
  };
}
