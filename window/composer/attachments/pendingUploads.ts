import type { FileAttachment } from "../../../contract";
import { attachmentKind, withKnownType } from "../../catalogue";
import { cacheMediaObjectUrl } from "../../chat";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { i18n } from "../../i18n";
import {
  addComposerError,
  changeComposer,
  getComposerState,
  type PendingUpload,
} from "../chatInput/composerStore";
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

/** For each chat, resolves when all files attached so far were added or refused. */
const earlier = new Map<string, Promise<unknown>>();

/**
 * Shows a chip in the composer while a file is being attached, and an error if that fails. `work` awaits its
 * `turn` before it changes the message, so the files keep the order in which they were picked.
 */
export async function withUploadChip(
  chatId: string,
  chip: PendingUpload,
  work: (turn: Promise<unknown>) => Promise<void>,
  describeFailure = (error: unknown): string => {
    logger.error(LogCategory.RENDERER, `File attach failed: ${getErrorMessage(error)}`);
    return i18n.t("chat:input.upload.saveFailed", { filename: chip.name });
  },
): Promise<void> {
  const change = (uploads: (all: readonly PendingUpload[]) => PendingUpload[]) =>
    changeComposer(chatId, { uploads: uploads(getComposerState(chatId).uploads) });
  change((all) => [...all, chip]);
  const turn = earlier.get(chatId) ?? Promise.resolve();
  const done = work(turn);
  earlier.set(
    chatId,
    Promise.allSettled([turn, done]).then(() => {}),
  );
  try {
    await done;
  } catch (error) {
    addComposerError(chatId, describeFailure(error));
  } finally {
    change((all) => all.filter(({ id }) => id !== chip.id));
    if (chip.previewUrl) URL.revokeObjectURL(chip.previewUrl);
  }
}

export async function attachFileWithPendingChip(
  chatId: string,
  given: File,
  describeFailure?: (error: unknown) => string,
): Promise<void> {
  const context = ingestionContextFor(chatId);
  if (!context) return;
  const file = withKnownType(given);
  const attach = async (turn: Promise<unknown>) => {
    const attachment = await ingestAttachmentFile(file, context);
    await turn;
    if (attachment && (await keepAttachment(chatId, attachment))) showFromMemory(attachment, file);
  };
  await withUploadChip(chatId, makePendingUpload(file.name, file), attach, describeFailure);
}

/** Pictures aren't cached: the user should see the version that the host made for the model. */
function showFromMemory({ mediaRef, fileType }: FileAttachment, file: File): void {
  if (mediaRef && !fileType.startsWith("image/")) cacheMediaObjectUrl(mediaRef, file);
}
