/*
 * Writes the bracketed texts that take the place of media in messages and tool results.
 * mediaBlockStubText reads a content block and chooses label, type and hint, and
 * buildAttachmentStubText turns these into one line. A block that refers to a stored file gets its
 * path, while a block that holds its own data gets an estimated size.
 */
import type { ContentBlock } from "../../../contract";
import { mediaRefPath } from "./chatFolders";

/** Texts that replace images, videos and files which aren't sent. */

export const base64SizeKb = (length: number): number => Math.round((0.75 * length) / 1024);

export interface AttachmentStub {
  kind: "image" | "video" | "file";
  label: string;
  mimeType?: string;
  sizeKb?: number;
  diskPath?: string;
  hint: "attached-below" | "read-on-disk" | "read-or-reattach";
}

const KINDS = { image: "Image", video: "Video", file: "File" };
const HINTS: Record<AttachmentStub["hint"], string> = {
  "attached-below": "attached below",
  "read-on-disk": "use Read tool to view again",
  "read-or-reattach": "use Read tool or re-attach to view",
};

export function buildAttachmentStubText(stub: AttachmentStub): string {
  const { kind, label, mimeType, sizeKb, diskPath, hint } = stub;
  // Missing and empty details drop out here. A size of 0 stays, because it has already become the
  // text "~0KB".
  const details = [
    mimeType,
    sizeKb === undefined ? undefined : `~${sizeKb}KB`,
    diskPath && `location: ${diskPath}`,
  ].filter(Boolean);
  const shown = details.length > 0 ? ` (${details.join(", ")})` : "";
  return `[${KINDS[kind]} attachment: ${label}${shown} — ${HINTS[hint]}]`;
}

const UNNAMED = { image: "image", video: "video", file: "attachment" };
const UNKNOWN_TYPE = { image: "image/unknown", video: "video/unknown", file: "application/octet-stream" };

/** Returns "" for a text block, which needs no replacement. */
export function mediaBlockStubText(block: ContentBlock): string {
  if (block.type === "text") return "";
  // This check also narrows the type, so that kind can index the tables below.
  if (block.type !== "image" && block.type !== "video" && block.type !== "file")
    return "[Attachment omitted — unsupported binary content in history]";
  const { type: kind, source } = block;
  const name = "name" in block ? block.name : undefined;
  // The data isn't in the block here, so no size is given, but the file can be opened again from
  // its path.
  if (source.type === "file_ref")
    return buildAttachmentStubText({
      kind,
      label: name || source.mediaRef,
      mimeType: source.media_type || UNKNOWN_TYPE[kind],
      diskPath: mediaRefPath(source),
      hint: "read-on-disk",
    });
  // Four base64 characters hold three bytes, so 4096 characters are told as 3 KB. A file of
  // unknown type shows no type at all, unlike an image or video.
  return buildAttachmentStubText({
    kind,
    label: name || UNNAMED[kind],
    mimeType: source.media_type || (kind === "file" ? undefined : UNKNOWN_TYPE[kind]),
    sizeKb: base64SizeKb(source.data.length),
    hint: "read-or-reattach",
  });
}
