/*
 * Brings files into a chat's message, from the file dialog or from another view. Files that come
 * with their content go straight to the pending uploads. A file known only by its path is checked
 * first and then, by its type, attached, toggled as a selection in the file tree, or refused with
 * an error. Attaching by path saves the media or extracts the document behind an upload chip, and
 * only then adds the result to the chat's attachments.
 */
import { attachmentKind, documentExtForMime, isVideoMime, mimeTypeFromFileName } from "../../catalogue";
import { fileSystemService, isWrittenAsText, pathBaseName, useFileBrowserStore } from "../../files";
import { i18n } from "../../i18n";
import { ingestionContextFor, keepAttachment } from "../attachments/attachmentList";
import { extractDocumentAttachment } from "../attachments/extractDocumentAttachment";
import { unsupported, withProjectPath } from "../attachments/ingestAttachmentFile";
import type { FileSource, IngestionContext } from "../attachments/ingestionContext";
import { attachFileWithPendingChip, makePendingUpload, withUploadChip } from "../attachments/pendingUploads";
import { saveMedia } from "../attachments/saveMedia";
import { formatUploadLimit, maxUploadBytesForType } from "../attachments/uploadLimits";
import { showComposerError } from "../chatInput/composerStore";

/** Attaches files from the file dialog. */
export async function attachPickedFiles(chatId: string, files: readonly File[]): Promise<void> {
  // Checked once for the whole selection, so the user gets one error rather than one per file.
  if (!ingestionContextFor(chatId))
    return showComposerError(chatId, i18n.t("chat:input.error.openProjectBeforeAttach"));
  await Promise.all(files.map((file) => attachFileWithPendingChip(chatId, file)));
}

/** Attaches a file that another view passes to the chat, either by its content or by its path. */
export async function handleAttachFileEvent(
  chatId: string,
  { file, filePath }: { file?: File; filePath?: unknown },
  supportsNativePdf: boolean,
): Promise<void> {
  // The content wins if both are given; the path is then ignored.
  if (file) return attachFileWithPendingChip(chatId, file);
  const context = ingestionContextFor(chatId);
  // A path that fails the check is dropped without an error, as is any path when the chat has no
  // ingestion context.
  if (!isSafeAbsolutePath(filePath) || !context) return;
  const name = pathBaseName(filePath);
  if (mimeTypeFromFileName(name)) await attachPath(chatId, filePath, context, supportsNativePdf);
  // Texts of other types are selected in the tree, which sends them too.
  else if (isWrittenAsText(name)) useFileBrowserStore.getState().toggleFileSelection(filePath);
  else context.setUploadError(unsupported(name));
}

/**
 * Accepts "/p/a.ts", "C:\a.ts" and paths that start with two backslashes, but not "a.ts" or
 * "/p/../a.ts". Only a whole segment of ".." counts, so "/p/a..b.ts" passes. It also narrows the
 * unknown value to a string for the caller.
 */
const isSafeAbsolutePath = (path: unknown): path is string =>
  typeof path === "string" &&
  /^(\/|[a-z]:[\\/]|\\\\)/i.test(path) &&
  !path.includes("\0") &&
  !path.split(/[\\/]/).includes("..");

async function attachPath(
  chatId: string,
  path: string,
  context: IngestionContext,
  supportsNativePdf: boolean,
): Promise<void> {
  const name = pathBaseName(path) || "attachment";
  const type = mimeTypeFromFileName(name) ?? "";
  const size = (await fileSystemService.getFileSize(path)) ?? 0;
  const document = documentExtForMime(type);
  const limit = maxUploadBytesForType(type, supportsNativePdf);
  // Documents skip this limit. For other media it is checked before the chip appears, so a file
  // that is too large never shows as an upload.
  if (!document && (attachmentKind(type) || isVideoMime(type)) && size > limit)
    return context.setUploadError(
      i18n.t("chat:input.upload.exceedsLimit", { filename: name, limit: formatUploadLimit(limit) }),
    );
  // Applies to documents as well, since it comes before the choice between extracting and saving.
  if (!context.media)
    return context.setUploadError(i18n.t("chat:input.upload.mediaUploadsUnsupported", { filename: name }));

  const source: FileSource = { name, type, size, path };
  await withUploadChip(chatId, makePendingUpload(name), async (turn) => {
    // This work starts without waiting for `turn`; only the step that adds the attachment does. A
    // slow file therefore doesn't hold up the reading of others.
    const saved = await (document
      ? extractDocumentAttachment(source, context, document)
      : saveMedia(context, source));
    const attachment = withProjectPath(saved, path, context.currentPath);
    await turn;
    // Without a result there is nothing to add, but the turn has still been awaited.
    if (attachment) await keepAttachment(chatId, attachment);
  });
}
