/*
 * Turns a document into an attachment whose text the host has extracted. A raw copy is stored with
 * the chat first, and the host reads that copy, or the original path or bytes if there is none.
 * References to the copy, the text and the pictures then go into one result. A document above the
 * extraction limit skips the host's reading and is attached as it is. If extraction fails,
 * deletion of the raw copy is requested before the refusal or the error reaches the caller.
 */
import type { DocumentKind, ExtractionResult, FileAttachment } from "../../../contract";
import { mediaRefPath } from "../../context";
import { getErrorMessage, LogCategory, logger } from "../../core";
import { pathSep } from "../../files";
import { i18n, type TextKey } from "../../i18n";
import type { FileSource, IngestionContext } from "./ingestionContext";
import { saveMedia } from "./saveMedia";
import { MAX_EXTRACTION_BYTES, SHORT_ATTACHMENT_CHARS } from "./uploadLimits";

/** The host's error codes for unreadable documents, with the texts for the user. */
const PROBLEMS: Record<string, TextKey | undefined> = {
  UNREADABLE: "chat:input.upload.documentUnreadable",
  OLD_FORMAT: "chat:input.upload.oldPresentation",
};

/** Stores a document with the chat, and has the host extract its text. */
export async function extractDocumentAttachment(
  file: FileSource,
  context: IngestionContext,
  kind: DocumentKind,
): Promise<FileAttachment | null> {
  const { name, path } = file;
  const refuse = (text: string): null => {
    context.setUploadError(text);
    return null;
  };
  const facts = {
    name,
    path: path ?? "",
    fileType: file.type || "application/octet-stream",
    fileSize: file.size,
  };

  // A document of exactly 25 MiB is still extracted.
  if (file.size > MAX_EXTRACTION_BYTES) {
    logger.info(
      LogCategory.RENDERER,
      `Skipping extraction for ${name} (${file.size} bytes > ${MAX_EXTRACTION_BYTES}).`,
    );
    // A path is enough for the agent to find the file, so no copy is made. Without one, the stored
    // copy is the only way to the contents.
    if (path) return { ...facts, extractionSkipped: true };
    if (!context.media)
      return refuse(i18n.t("chat:input.upload.mediaUploadsUnsupported", { filename: name }));
    const copy = await saveMedia(context, file);
    return copy && { ...facts, mediaRef: copy.mediaRef, extractionSkipped: true };
  }
  if (!context.media || !window.hostAPI?.attachment)
    return refuse(i18n.t("chat:input.upload.documentUploadsUnsupported", { filename: name }));

  // Without a copy the reference is undefined, and extraction goes on with the path or the bytes.
  const rawMediaRef = (await saveMedia(context, file))?.mediaRef;
  const result = await extract(
    file,
    rawMediaRef ? storedPath(context, rawMediaRef) : path,
    context,
    kind,
  ).catch((error) => {
    dropCopy(context, rawMediaRef);
    throw error;
  });
  // Covers both a document that couldn't be read (null) and one that the host turned down.
  if (!result?.ok) dropCopy(context, rawMediaRef);
  if (!result) return refuse(i18n.t("chat:input.upload.readFailed", { filename: name }));
  if (!result.ok) {
    logger.warn(LogCategory.RENDERER, `Extractor failed for ${name}: ${result.code} ${result.message}`);
    const text = PROBLEMS[result.code];
    return refuse(text ? i18n.t(text, { filename: name }) : result.message);
  }
  const { textRef, imageRefs = [] } = result.saved ?? {};
  // Extraction worked, but nothing was stored that the attachment could refer to.
  if (!textRef && imageRefs.length === 0 && !rawMediaRef)
    return refuse(i18n.t("chat:input.upload.extractionSaveFailed", { filename: name }));
  // Text of up to 8000 characters also travels in the attachment itself. Blank or longer text adds
  // no `textContent` and is reached by reference.
  const { text, textChars, warnings, pageCount } = result;
  return {
    ...facts,
    ...(text?.trim() && text.length <= SHORT_ATTACHMENT_CHARS && { textContent: text }),
    // A model that reads PDFs gets the PDF itself.
    mediaRef: kind === "pdf" ? (rawMediaRef ?? textRef) : (textRef ?? rawMediaRef),
    extracted: {
      originalKind: kind,
      textRef,
      rawMediaRef,
      imageRefs,
      warnings,
      textChars: textChars ?? text?.length ?? 0,
      pageCount,
    },
  };
}

/**
 * Not awaited, and a failure is ignored: the outcome for the user is already settled.
 */
function dropCopy({ media, currentPath, activeChatId }: IngestionContext, mediaRef?: string): void {
  if (mediaRef) media?.delete(currentPath, activeChatId, mediaRef).catch(() => {});
}

/**
 * The host opens this path on disk, so it needs the platform's separator.
 */
const storedPath = ({ currentPath, activeChatId }: IngestionContext, mediaRef: string): string =>
  mediaRefPath({ projectPath: currentPath, chatId: activeChatId, mediaRef }).replaceAll("/", pathSep);

/** Returns nothing if the document can't be read. */
async function extract(
  { name, bytes }: FileSource,
  path: string | null,
  { currentPath, activeChatId }: IngestionContext,
  kind: DocumentKind,
): Promise<ExtractionResult | null> {
  const { attachment } = window.hostAPI;
  const save = { projectPath: currentPath, chatId: activeChatId };
  if (path) {
    const result = await attachment.extractFromPath(path, kind, name, kind === "pdf", save);
    // Only a forbidden path with the bytes at hand leads on to the second way. Any other failure
    // is final.
    if (result.ok || result.code !== "FORBIDDEN" || !bytes) return result;
    logger.info(
      LogCategory.RENDERER,
      `Path-based extraction forbidden for ${name}; falling back to File bytes.`,
    );
  }
  try {
    const content = new Uint8Array((await bytes?.arrayBuffer()) ?? []);
    // Returned without `await`, so the `catch` below covers reading the bytes, while a rejection
    // by the host reaches the caller, which drops the copy and throws it on.
    return attachment.extract(content, kind, name, kind === "pdf", save);
  } catch (error) {
    logger.error(LogCategory.RENDERER, `Failed to read ${name}: ${getErrorMessage(error)}`);
    return null;
  }
}
