/*
 * Checks a message's attachments against what the chosen model can take, and returns the first
 * problem as a text for the user. PDFs come first, then the number of pictures, then pictures and
 * videos as such. The check of the number needs no model and can be used alone.
 */
import type { FileAttachment } from "../../../contract";
import { isVideoMime, MAX_IMAGES_PER_MESSAGE } from "../../catalogue";
import type { PromptInput } from "../../chat";
import { canAttachMediaKind, getPdfSupport, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { type ChatModels, modelLabel } from "../models/chatModels";

export const isImage = ({ fileType }: FileAttachment): boolean => fileType.startsWith("image/");
/**
 * A PDF without extracted text, such as one above the extraction limit, can only be used by a
 * model that reads PDFs itself.
 */
const isUnreadPdf = ({ fileType, extracted }: FileAttachment): boolean =>
  fileType === "application/pdf" && !extracted;

type Media = Pick<PromptInput, "attachments" | "images">;

/**
 * Pictures are held in two lists, and the limit applies to their sum.
 */
const countImages = ({ attachments, images }: Media): number =>
  attachments.filter(isImage).length + images.length;

export function findTooManyImages(media: Media): string | undefined {
  const count = countImages(media);
  return count > MAX_IMAGES_PER_MESSAGE
    ? i18n.t("chat:input.upload.tooManyImages", { count, limit: MAX_IMAGES_PER_MESSAGE })
    : undefined;
}

/**
 * Why the chosen model can't take the attachments, or nothing if it can. This is checked when a file is
 * attached, when the model changes and before a message is sent.
 */
export function findMediaProblem(
  media: Media,
  { effectivePreset, mediaPreset }: ChatModels,
): string | undefined {
  // Without a model there is nothing to compare with, so even too many pictures go unreported
  // here.
  if (!effectivePreset) return undefined;
  const { attachments } = media;
  const names = { modelLabel: modelLabel(effectivePreset) || i18n.t("chat:input.selectedModelFallback") };

  if (attachments.some(isUnreadPdf) && getPdfSupport(effectivePreset) !== "supported") {
    const message = i18n.t("chat:input.error.pdfUnsupported", names);
    logger.warn(LogCategory.RENDERER, `[PDF-COMPAT] Blocked send: ${message}`);
    return message;
  }
  const tooMany = findTooManyImages(media);
  if (tooMany) return tooMany;
  // `mediaPreset` decides on pictures and videos, while PDF support and the name in the message
  // come from `effectivePreset`.
  if (countImages(media) > 0 && !canAttachMediaKind("image", mediaPreset))
    return i18n.t("chat:input.error.imageUnsupported", names);
  if (attachments.some(({ fileType }) => isVideoMime(fileType)) && !canAttachMediaKind("video", mediaPreset))
    return i18n.t("chat:input.error.videoUnsupported", names);
  return undefined;
}
