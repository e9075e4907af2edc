/*
 * Turns an attachment into a part of a model request, or into a text note that says why it was
 * left out. The model's abilities are checked first, then the data is loaded as base64. Images go
 * out under the type found in their bytes, videos and PDFs under the stated one, and other files
 * as text if they can be decoded.
 */
import type { LanguageModelV3FilePart, LanguageModelV3TextPart } from "@ai-sdk/provider";
import type { ContentBlock } from "../../../contract";
import { decodeText, isBinary, isExact } from "../../disk/textEncoding";
import type { Protocol } from "../protocol";
import type { Reader } from "./reader";
import { type MediaFolder, readMedia } from "./readMedia";

export type MediaBlock = Extract<ContentBlock, { type: "image" | "video" | "file" }>;

/**
 * Returns the attachment, or a note if the model can't read it. The attachment is sent again with every later request
 * of the chat. If the provider refused it, all these requests would fail.
 */
export async function mediaPart(
  block: MediaBlock,
  reader: Reader,
  mediaFolder: MediaFolder,
): Promise<LanguageModelV3FilePart | LanguageModelV3TextPart> {
  const { media_type: mediaType } = block.source;
  // Without a name, the media reference stands in. If both are missing, the note has no quotes:
  // "[image left out: …]".
  const name = ("name" in block && block.name) || ("mediaRef" in block.source && block.source.mediaRef) || "";
  const note = (why: string): LanguageModelV3TextPart => ({
    type: "text",
    text: `[${block.type}${name && ` "${name}"`} left out: ${why}]`,
  });
  const unread = note("this model can't read it");

  const isImage = block.type === "image" || mediaType.startsWith("image/");
  if (isImage && !reader.images) return unread;
  if (mediaType.startsWith("video/") && !reader.videos) return unread;
  if (mediaType === "application/pdf" && !reader.pdfs) return unread;
  // Read only after the checks above, so an attachment that the model can't take costs no disk
  // access. An empty file gives "" and also counts as gone.
  const data = await readMedia(block.source, mediaFolder);
  if (!data) return note("the file is gone");

  if (isImage) {
    const image = await readableImage(data, reader.protocol);
    return image ? { type: "file", mediaType: image, data } : unread;
  }
  if (mediaType.startsWith("video/")) return { type: "file", mediaType, data };
  if (mediaType === "application/pdf") return { type: "file", mediaType, data, filename: name || undefined };
  const text = asText(data);
  return text === undefined ? unread : { type: "text", text: `<file name="${name}">\n${text}\n</file>` };
}

const READABLE_IMAGES: Record<string, string> = {
  png: "image/png",
  jpg: "image/jpeg",
  webp: "image/webp",
  gif: "image/gif",
};
/**
 * The length is counted in base64 characters, not bytes: 5,242,880 characters hold 3,932,160 bytes
 * of image.
 */
const ANTHROPIC_IMAGE_LIMITS = { base64Length: 5 * 1024 * 1024, side: 8000 };

/** Returns an image's real type, since the stated one may be wrong. Undefined if the provider can't read the image. */
async function readableImage(data: string, protocol: Protocol): Promise<string | undefined> {
  const { imageSize } = await import("image-size");
  try {
    const { type = "", width, height } = imageSize(Buffer.from(data, "base64"));
    if (protocol === "google" && type === "gif") return undefined;
    const { base64Length, side } = ANTHROPIC_IMAGE_LIMITS;
    // The longer side decides: 8000 × 10 passes, 8001 × 10 doesn't.
    if (protocol === "anthropic-messages" && (data.length > base64Length || Math.max(width, height) > side))
      return undefined;
    // A type outside the table, such as "svg", gives undefined, so the caller sends the note.
    return READABLE_IMAGES[type];
  } catch {
    return undefined;
  }
}

function asText(base64: string): string | undefined {
  const bytes = Buffer.from(base64, "base64");
  const text = decodeText(bytes);
  return isBinary(bytes) || !isExact(text, bytes) ? undefined : text;
}
