import type { FileAttachment } from "../../../contract";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { cacheMediaObjectUrl } from "../../edits";
import { i18n } from "../../i18n";
import {
  addComposerError,
  changeComposer,
  getComposerState,
  type PendingUpload,
} from "../chatInput/composerStore";
import { attachmentKind, withKnownType } from "./attachmentKind";
import { ingestionContextFor, keepAttachment } from "./attachmentList";
import { ingestAttachmentFile } from "./ingestAttachmentFile";

export function makePendingUpload(name: string, file?: File): PendingUpload {
  const isImage = attachmentKind(file?.type ?? "")?.kind === "image";
  return {
    id: crypto.randomUUID(),
    name,
    isImage,
    previewUrl: file && isImage && file.size > 0 ? URL.createObjectURL(file) : null,
  };
}

/** Shows a chip in the chat's composer for as long as the work takes. Its failure is told there. */
export async function withUploadChip(
  chatId: string,
  chip: PendingUpload,
  work: () => Promise<void>,
  describeFailure = (error: unknown): string => {
    logger.error(LogCategory.RENDERER, `File attach failed: ${getErrorMessage(error)}`);
    return i18n.t("chat:input.upload.saveFailed", { filename: chip.name });
  },
): Promise<void> {
  const change = (uploads: (all: readonly PendingUpload[]) => PendingUpload[]) =>
    changeComposer(chatId, { uploads: uploads(getComposerState(chatId).uploads) });
  change((all) => [...all, chip]);
  try {
    await work();
  } catch (error) {
    addComposerError(chatId, describeFailure(error));
  } finally {
    change((all) => all.filter(({ id }) => id !== chip.id));
    if (chip.previewUrl) URL.revokeObjectURL(chip.previewUrl);
  }
}

/** Stores a file and adds it to the chat's message. */
export async function attachFileWithPendingChip(
  chatId: string,
  given: File,
  describeFailure?: (error: unknown) => string,
): Promise<void> {
  const context = ingestionContextFor(chatId);
  if (!context) return;
  const file = withKnownType(given);
  const attach = async () => {
    const attachment = await ingestAttachmentFile(file, context);
    if (attachment && (await keepAttachment(chatId, attachment))) showFromMemory(attachment, file);
  };
  await withUploadChip(chatId, makePendingUpload(file.name, file), attach, describeFailure);
}

/** Pictures are shown as the host has made them, since that is what the model gets. */
function showFromMemory({ mediaRef, fileType }: FileAttachment, file: File): void {
  if (mediaRef && !fileType.startsWith("image/")) cacheMediaObjectUrl(mediaRef, file);
}
