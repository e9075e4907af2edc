/*
 * Decides what a paste into the composer becomes: attachments or embedded images for files, an
 * attachment for text above a length limit, and otherwise plain text for the editor. The browser's
 * own paste is cancelled in the first two cases. Attaching is started but not awaited, so the text
 * is returned while files may still be read, and each path handles its own chat state.
 */
import { mediaExtension } from "../../catalogue";
import { promptInputStore } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import { ingestionContextFor, keepAttachment } from "../attachments/attachmentList";
import { readDataUrl } from "../attachments/ingestAttachmentFile";
import type { IngestionContext } from "../attachments/ingestionContext";
import { moveLargeTextToAttachment } from "../attachments/moveLargeTextToAttachment";
import { attachFileWithPendingChip, makePendingUpload, withUploadChip } from "../attachments/pendingUploads";
import { LARGE_TEXT_ATTACHMENT_CHARS } from "../attachments/uploadLimits";
import { htmlText } from "./htmlText";
import { pastePillContents } from "./pillContents";

/** Attaches pasted files and very long text. Otherwise returns the pasted text, which the editor inserts. */
export function handleComposerMediaPaste(chatId: string, event: ClipboardEvent): string {
  const data = event.clipboardData;
  if (!data) return "";
  const context = ingestionContextFor(chatId);
  const files = Array.from(data.items).flatMap((item) => item.getAsFile() ?? []);
  const html = files.length > 0 ? "" : data.getData("text/html");
  // The HTML is converted only when the clipboard has no plain text. With files present it was not
  // read at all, so a picture copied with nothing but markup counts as having no text.
  const text = pastePillContents(chatId, context?.currentPath ?? "", data) || htmlText(html);
  if (files.length > 0 && !isDrawnText(files, text)) {
    event.preventDefault();
    for (const file of files)
      if (context?.media) void attachPastedFile(chatId, file);
      else if (file.type.startsWith("image/")) void embedPastedImage(chatId, file);
  } else if (text.length > LARGE_TEXT_ATTACHMENT_CHARS && context?.media) {
    event.preventDefault();
    void attachPastedText(chatId, text, context);
  }
  return text;
}

/**
 * Whether the pasted pictures only show the pasted text. Some programs add such a picture to copied cells or
 * passages. A real picture comes with no text except its name or address.
 */
function isDrawnText(files: readonly File[], text: string): boolean {
  const isAddress = (line: string) =>
    /^(https?|file|data):\S+$/.test(line) || files.some(({ name }) => line.endsWith(name));
  const lines = text.split(/\r?\n/).filter((line) => line.trim());
  // An image pasted with the cells "Jan 5" is drawn text, since that line is no address, and the
  // text wins. With no text, `every` on the empty list is true, so the picture itself is attached.
  return files.every(({ type }) => type.startsWith("image/")) && !lines.every(isAddress);
}

function attachPastedFile(chatId: string, pasted: File): Promise<void> {
  // `exec` gives null for other types, and the empty array then leaves `kind` undefined.
  const [, kind] = /^(image|video)\//.exec(pasted.type) ?? [];
  if (!kind) return attachFileWithPendingChip(chatId, pasted);
  const name = pasted.name || `pasted-${kind}.${mediaExtension(pasted.type)}`;
  return attachFileWithPendingChip(chatId, new File([pasted], name, { type: pasted.type }), (error) => {
    logger.error(LogCategory.RENDERER, `Media paste failed: ${getErrorMessage(error)}`);
    return i18n.t("chat:input.error.pasteFailed", { mediaType: kind });
  });
}

async function embedPastedImage(chatId: string, file: File): Promise<void> {
  const image = await readDataUrl(file);
  const { getInput, setInput } = promptInputStore.getState();
  // The images are read from the store after the await. Two pictures pasted together therefore
  // both stay, since each is appended to the list as it is by then.
  setInput(chatId, { images: [...getInput(chatId).images, image] });
}

function attachPastedText(chatId: string, text: string, context: IngestionContext): Promise<void> {
  return withUploadChip(
    chatId,
    makePendingUpload("pasted-text.txt"),
    async (turn) => {
      const { attachment } = await moveLargeTextToAttachment(text, context);
      // Moving the text starts before this wait, so only adding the finished attachment is held
      // back until `turn` resolves.
      await turn;
      if (attachment) await keepAttachment(chatId, attachment);
    },
    (error) => {
      logger.error(
        LogCategory.RENDERER,
        `Large text paste externalization failed: ${getErrorMessage(error)}`,
      );
      return i18n.t("chat:input.upload.pastedTextFailed");
    },
  );
}
