import { promptInputStore } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { mediaExtension } from "../attachments/attachmentKind";
import { ingestionContextFor } from "../attachments/attachmentList";
import { readDataUrl } from "../attachments/ingestAttachmentFile";
import type { IngestionContext } from "../attachments/ingestionContext";
import { moveLargeTextToAttachment } from "../attachments/moveLargeTextToAttachment";
import {
  attachFileWithPendingChip,
  keepAttachment,
  makePendingUpload,
  withUploadChip,
} from "../attachments/pendingUploads";
import { LARGE_TEXT_ATTACHMENT_CHARS } from "../attachments/uploadLimits";
import { showComposerError } from "../chatInput/composerStore";

/** Takes pictures, videos and very long text out of a paste; the rest is the editor's. */
export function handleComposerMediaPaste(chatId: string, event: ClipboardEvent): void {
  const data = event.clipboardData;
  const context = ingestionContextFor(chatId);
  const media = Array.from(data?.items ?? []).flatMap((item) => {
    const [, kind] = /^(image|video)\//.exec(item.type) ?? [];
    const file = kind && item.getAsFile();
    return file ? [{ kind: kind as "image" | "video", file }] : [];
  });
  if (media.length > 0) {
    event.preventDefault();
    for (const { kind, file } of media)
      if (context?.media) void attachPastedMedia(chatId, kind, file);
      else if (kind === "image") void embedPastedImage(chatId, file);
    return;
  }
  const text = data?.getData("text/plain") || data?.getData("text") || "";
  if (text.length <= LARGE_TEXT_ATTACHMENT_CHARS || !context?.media) return;
  event.preventDefault();
  void attachPastedText(chatId, text, context);
}

function attachPastedMedia(chatId: string, kind: "image" | "video", pasted: File): Promise<void> {
  const type = pasted.type || (kind === "image" ? "image/png" : "video/mp4");
  const name = pasted.name || `pasted-${kind}.${mediaExtension(type)}`;
  return attachFileWithPendingChip(chatId, new File([pasted], name, { type }), (error) => {
    logger.error(LogCategory.RENDERER, `Media paste failed: ${getErrorMessage(error)}`);
    return i18n.t("chat:input.error.pasteFailed", { mediaType: kind });
  });
}

async function embedPastedImage(chatId: string, file: File): Promise<void> {
  const image = await readDataUrl(file);
  const { getInput, setInput } = promptInputStore.getState();
  setInput(chatId, { images: [...getInput(chatId).images, image] });
}

async function attachPastedText(chatId: string, text: string, context: IngestionContext): Promise<void> {
  try {
    await withUploadChip(chatId, makePendingUpload("pasted-text.txt"), async () => {
      const { attachment } = await moveLargeTextToAttachment(text, context);
      if (attachment) keepAttachment(chatId, attachment);
    });
  } catch (error) {
    logger.error(LogCategory.RENDERER, `Large text paste externalization failed: ${getErrorMessage(error)}`);
    showComposerError(chatId, "Failed to attach pasted text. Try again.");
  }
}
