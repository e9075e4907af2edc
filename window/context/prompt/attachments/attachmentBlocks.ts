/*
 * Turns one attachment into the content blocks that a model receives. The order of the checks
 * decides the form: whole contents for a model that can't open files, then tags and notes for
 * extracted documents, then media blocks for videos and images. Other files become inline text, a
 * path or embedded data, whichever is available first. Media blocks refer to the host's copy when
 * project and chat are known, and otherwise carry the data themselves. A video that can't be sent
 * gives an empty list, while a file with no usable source throws.
 */
import type { ContentBlock, MediaSource } from "../../../../contract";
import { documentExtForMime, isVideoMime, type MediaCapabilities } from "../../../catalogue";
import { canAttachMediaKind } from "../../../core";
import { canModelLoadSkill } from "../../../extensions";
import { readFileContent } from "../../../files";
import { chatMediaRelPath, mediaRefPath } from "../../tools/chatFolders";
import { attachedFileRefTag, inlineAttachedFileText } from "./attachedFileTags";
import { DOCUMENT_SKILLS, extractedAttachmentText } from "./extractedText";
import { base64Of, normalizeImageMime } from "./imageBlocks";
import type { AttachmentInput } from "./types";

interface ModelReader {
  mediaCapabilities?: MediaCapabilities | null;
  /**
   * Without tools, a path is of no use to the model, so the contents must be in the message.
   * Counts as true if left out.
   */
  hasTools?: boolean;
}

export async function attachmentToContentBlocks(
  attachment: AttachmentInput,
  projectPath?: string | null,
  chatId?: string | null,
  { mediaCapabilities, hasTools = true }: ModelReader = {},
): Promise<ContentBlock[]> {
  const model = { capabilities: mediaCapabilities ?? undefined };
  const { name, dataUrl, mediaRef, extracted, textContent } = attachment;
  // An attachment without any type is treated as a PDF.
  const mime = (attachment.media_type || attachment.fileType || "application/pdf").toLowerCase();
  const isMedia = mime.startsWith("image/") || isVideoMime(mime);
  if (!hasTools && !isMedia && !dataUrl && projectPath && chatId) {
    // Picks the stored file that can be read as text: the extracted text if there is one, or the
    // file itself if it isn't a document. A .docx that wasn't extracted has neither, so the model
    // gets a notice instead of binary data.
    const textRef = extracted ? extracted.textRef : documentExtForMime(mime) ? undefined : mediaRef;
    return wholeContents(attachment, { projectPath, chatId }, textRef);
  }
  if (extracted) {
    // The tags name paths in the chat's folder, which can't be built without a project and a chat.
    if (!projectPath || !chatId) return [];
    return extractedAttachmentText(attachment, {
      chatId,
      supportsNativePdf: canAttachMediaKind("pdf", model),
      supportsImage: canAttachMediaKind("image", model),
    }).map((text) => ({ type: "text", text }));
  }

  /** the host's copy of the file if there is one, or else the data itself */
  const media = (media_type: string): MediaSource | undefined => {
    // The host's copy wins over the data URL if both are present.
    if (mediaRef && projectPath && chatId)
      return { type: "file_ref", projectPath, chatId, mediaRef, media_type };
    return dataUrl ? { type: "base64", media_type, data: base64Of(dataUrl) } : undefined;
  };
  if (isVideoMime(mime)) {
    const source = canAttachMediaKind("video", model) ? media(mime) : undefined;
    return source ? [{ type: "video", source, name }] : [];
  }
  const path = pathOf(attachment, chatId);
  if (mime.startsWith("image/")) {
    const source = media(normalizeImageMime(mime));
    if (!source) return [];
    // The user may want the image in a document or a page, so the model also gets the file's path.
    const place = path && attachedFileRefTag(name, path, attachment.fileSize ?? 0);
    return [...(place ? [{ type: "text" as const, text: place }] : []), { type: "image", source }];
  }

  // Text that came with the attachment saves the model from opening the file, so it goes before a
  // mere reference.
  if (textContent) return [{ type: "text", text: inlineAttachedFileText(name, textContent, path) }];
  if (path) return [{ type: "text", text: referenceText(attachment, mime, path) }];
  if (dataUrl)
    return [{ type: "file", source: { type: "base64", media_type: mime, data: base64Of(dataUrl) }, name }];
  throw new Error(`No media source for attachment: ${name ?? "unknown"}`);
}

/** For a model that can't open the file: its text, or the pictures of its pages if it has none. */
async function wholeContents(
  { name, extracted, textContent }: AttachmentInput,
  chat: { projectPath: string; chatId: string },
  textRef: string | undefined,
): Promise<ContentBlock[]> {
  const text =
    textContent || (textRef && (await readFileContent(mediaRefPath({ ...chat, mediaRef: textRef }))));
  // Pictures of the pages are only sent when there is no text, and the notice then announces them.
  const pages = text ? [] : (extracted?.imageRefs ?? []);
  const missing =
    pages.length > 0
      ? "(Its pages follow as pictures.)"
      : "(Not here: this file has no text, or is too large. Tell the user that only an agent can read it.)";
  const notes = (extracted?.warnings ?? []).map((warning) => `\n[Note: ${warning}]`).join("");
  return [
    { type: "text", text: inlineAttachedFileText(name, text || missing) + notes },
    ...pages.map(({ mediaRef, mime }): ContentBlock => {
      return { type: "image", source: { type: "file_ref", ...chat, mediaRef, media_type: mime } };
    }),
  ];
}

/**
 * A file in the project goes by its own path there, then comes the chat's copy, and last the path
 * that the attachment came with.
 */
const pathOf = (
  { path, projectRelPath, mediaRef }: AttachmentInput,
  chatId: string | null | undefined,
): string | undefined =>
  projectRelPath || (mediaRef && chatId ? chatMediaRelPath(chatId, mediaRef) : path?.trim()) || undefined;

function referenceText(attachment: AttachmentInput, mime: string, reference: string): string {
  const { name, path, projectRelPath, fileSize = 0 } = attachment;
  const own = path?.trim();
  // The original place is only told when the reference is a copy. With the path "/home/r.docx" and
  // a copy in the chat's folder, the tag gets both; if the reference is "/home/r.docx" itself,
  // repeating it would add nothing.
  const sourcePath = projectRelPath || own === reference ? undefined : own;
  return attachedFileRefTag(name, reference, fileSize, sourcePath) + officeSkillHint(attachment, mime);
}

/** Names the skill that reads the document. Returns "" for other files. */
function officeSkillHint({ name, extractionSkipped }: AttachmentInput, mime: string): string {
  const kind = documentExtForMime(mime);
  if (!kind) return "";
  // Without the skill, only the remark about the size is left to make.
  if (!canModelLoadSkill(DOCUMENT_SKILLS[kind]))
    return extractionSkipped
      ? `\n[${name || "this file"}: too large to pre-extract — read it directly.]`
      : "";
  const skill = `\`${DOCUMENT_SKILLS[kind]}\` skill`;
  const how = extractionSkipped
    ? `too large to pre-extract — read it directly, or load the ${skill} to parse it.`
    : `load the ${skill} if you need to parse it rather than read it as text.`;
  return `\n[${name || "this file"}: ${how}]`;
}
