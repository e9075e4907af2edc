/*
 * Decides what a file is, refuses what can't be attached, and passes the rest on by kind. The type
 * comes from the browser, then from the name, and a type outside the catalogue is replaced by
 * plain text if the contents look like text. Documents go to extraction, other files are stored as
 * they are, and short text is also put into the attachment. Pictures can be embedded as a data URL
 * if the host's media API is absent. Except for videos, the result gets its path within the
 * project last.
 */
import type { FileAttachment } from "../../../contract";
import {
  attachmentKind,
  DOCUMENT_ATTACHMENT_EXTENSIONS,
  mimeTypeFromFileName,
  TEXT_ATTACHMENT_EXTENSIONS,
} from "../../catalogue";
import { LogCategory, logger } from "../../core";
import { relativePathWithin } from "../../files";
import { i18n } from "../../i18n";
import { extractDocumentAttachment } from "./extractDocumentAttachment";
import type { AttachedFile, FileSource, IngestionContext } from "./ingestionContext";
import { saveMedia } from "./saveMedia";
import { formatUploadLimit, maxUploadBytesForType, SHORT_ATTACHMENT_CHARS } from "./uploadLimits";

/**
 * The first 64 KiB are enough to judge by, so a huge file isn't read as a whole.
 */
const LOOKED_AT_BYTES = 65_536;

const extensionList = (extensions: readonly string[]): string =>
  extensions.map((extension) => `.${extension}`).join(", ");

/** Stores a picked, dropped or pasted file. Returns null if it was refused, after telling the user why. */
export async function ingestAttachmentFile(
  file: File,
  context: IngestionContext,
): Promise<AttachedFile | null> {
  const { name, size } = file;
  const ownType = file.type || mimeTypeFromFileName(name) || "";
  // The contents are read only if the catalogue doesn't know the type. A .vue file with an unknown
  // type becomes "text/plain", while a program with NULs keeps its type and is refused below.
  const type = attachmentKind(ownType) || !(await isText(file)) ? ownType : "text/plain";
  const refuse = (reason: string, text: string): null => {
    logger.warn(LogCategory.RENDERER, reason);
    context.setUploadError(text);
    return null;
  };

  const found = attachmentKind(type);
  if (!found)
    return refuse(`Rejected file (type not allowed): ${name} (${type || "unknown"})`, unsupported(name));
  const limit = maxUploadBytesForType(type, false);
  // Documents aren't refused for their size. Above their own limit they are attached without
  // extraction.
  if (found.kind !== "document" && size > limit)
    return refuse(
      `Rejected file (too large): ${name} (${size})`,
      i18n.t("chat:input.upload.exceedsLimit", { filename: name, limit: formatUploadLimit(limit) }),
    );

  // An empty path becomes null, and `saveMedia` then stores the file from its bytes.
  const path = window.hostAPI?.getPathForFile(file) || null;
  const source: FileSource = { name, type, size, path, bytes: file };
  if (found.kind === "video")
    return context.media
      ? saveMedia(context, source)
      : refuse(
          `Rejected video (media API unavailable): ${name}`,
          i18n.t("chat:input.upload.videoUploadsUnsupported", { filename: name }),
        );

  const attach = () => {
    // Comes before the check of the media API, because a large document with a path can be
    // attached without it.
    if (found.kind === "document") return extractDocumentAttachment(source, context, found.document);
    if (context.media)
      return found.kind === "text" ? saveText(file, source, context) : saveMedia(context, source);
    if (found.kind === "image") return embedImage(file, path);
    return refuse(
      `Rejected text file (media API unavailable): ${name}`,
      i18n.t("chat:input.upload.fileUploadsUnsupported", { filename: name }),
    );
  };
  return withProjectPath(await attach(), path, context.currentPath);
}

async function saveText(
  file: File,
  source: FileSource,
  context: IngestionContext,
): Promise<AttachedFile | null> {
  const saved = await saveMedia(context, source);
  // The size in bytes is compared with a limit in characters. UTF-8 text never has more characters
  // than bytes, so what passes is short enough. If reading fails, the stored file is attached
  // without its text.
  const textContent = file.size <= SHORT_ATTACHMENT_CHARS ? await file.text().catch(() => "") : "";
  // U+FFFD appears where bytes weren't valid UTF-8. Such text isn't put into the message, only the
  // file is.
  return saved && textContent.trim() && !textContent.includes("\ufffd") ? { ...saved, textContent } : saved;
}

/** Checks the contents for text, since source files have too many extensions to list. */
async function isText(file: File): Promise<boolean> {
  try {
    const start = await file.slice(0, LOOKED_AT_BYTES).arrayBuffer();
    // `fatal` makes invalid bytes throw, which counts as not being text. `stream` keeps a
    // character that is cut off at the end of the slice from throwing too. An empty file passes as
    // text.
    return !new TextDecoder("utf-8", { fatal: true }).decode(start, { stream: true }).includes("\0");
  } catch {
    return false;
  }
}

/** Adds the file's path within the project, so that the agent can find it. */
export function withProjectPath(
  attachment: FileAttachment | null,
  path: string | null,
  projectPath: string,
): FileAttachment | null {
  // An attachment without a path, or with one outside the project, is returned unchanged.
  const projectRelPath = path && relativePathWithin(path, projectPath);
  return attachment && projectRelPath ? { ...attachment, projectRelPath } : attachment;
}

/** Says that files of this type can't be attached, and which can. */
export function unsupported(filename: string): string {
  const { t } = i18n;
  // The name decides here and not the type, so "CLIP.MOV" gets the text about QuickTime as well.
  const lowerName = filename.toLowerCase();
  if (lowerName.endsWith(".mov"))
    return t("chat:input.upload.fileMessage", { filename, message: t("chat:input.upload.movUnsupported") });
  if (lowerName.endsWith(".ogg"))
    return t("chat:input.upload.fileMessage", { filename, message: t("chat:input.upload.oggUnsupported") });
  return t("chat:input.upload.typeNotSupported", {
    filename,
    // The text of old PowerPoint files can't be read, so they are refused with a text of their own.
    documentExtensions: extensionList(
      DOCUMENT_ATTACHMENT_EXTENSIONS.filter((extension) => extension !== "ppt"),
    ),
    textExtensions: extensionList(TEXT_ATTACHMENT_EXTENSIONS),
  });
}

async function embedImage(file: File, path: string | null): Promise<FileAttachment | null> {
  try {
    return {
      name: file.name,
      path: path ?? "",
      fileType: file.type,
      fileSize: file.size,
      dataUrl: await readDataUrl(file),
    };
  } catch {
    logger.error(LogCategory.RENDERER, `File read failed: ${file.name}`);
    return null;
  }
}

export const readDataUrl = (file: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    // After `readAsDataURL` the result is a string, which the reader's type doesn't tell.
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
