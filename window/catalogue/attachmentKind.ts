import type { DocumentKind } from "../../contract";
import {
  DOCUMENT_ATTACHMENT_TYPES,
  documentExtForMime,
  isVideoMime,
  TEXT_ATTACHMENT_MIMES,
  TEXT_ATTACHMENT_TYPES,
} from "./attachmentTypes";

const MEDIA_TYPES: readonly [extension: string, mime: string][] = [
  ["jpg", "image/jpeg"],
  ["jpeg", "image/jpeg"],
  ["png", "image/png"],
  ["gif", "image/gif"],
  ["webp", "image/webp"],
  ["heic", "image/heic"],
  ["heif", "image/heif"],
  ["avif", "image/avif"],
  ["bmp", "image/bmp"],
  ["tif", "image/tiff"],
  ["tiff", "image/tiff"],
  ["mp4", "video/mp4"],
  ["webm", "video/webm"],
];

const MIME_BY_EXTENSION = new Map<string, string>([
  ...MEDIA_TYPES,
  ...[...DOCUMENT_ATTACHMENT_TYPES, ...TEXT_ATTACHMENT_TYPES].map(
    ({ extension, mime }) => [extension, mime] as const,
  ),
]);

export const mimeTypeFromFileName = (name: string): string | null =>
  MIME_BY_EXTENSION.get(/\.([^.]+)$/.exec(name.trim())?.[1].toLowerCase() ?? "") ?? null;

/** Whether every intact file of this type can be read. TIFF has many variants, and some can't. */
export const isUsualMedia = (mime: string): boolean =>
  mime !== "image/tiff" && MEDIA_TYPES.some(([, known]) => known === mime.toLowerCase());

/** The file extension for a picture or video without a name. */
export const mediaExtension = (mime: string): string =>
  MEDIA_TYPES.find(([, known]) => known === mime.toLowerCase())?.[0] ??
  (isVideoMime(mime) || mime.startsWith("video/") ? "mp4" : "png");

/** No model accepts an SVG as a picture. `withKnownType` turns it into a text, which models can read. */
const DRAWING = "image/svg+xml";

export type AttachmentKind =
  { kind: "image" | "video" | "text" } | { kind: "document"; document: DocumentKind };

/** How a file of this type is attached, or nothing if it can't be attached. */
export function attachmentKind(mime: string): AttachmentKind | undefined {
  const type = mime.toLowerCase();
  if (type === DRAWING) return undefined;
  if (type.startsWith("image/")) return { kind: "image" };
  if (isVideoMime(type)) return { kind: "video" };
  if (TEXT_ATTACHMENT_MIMES.includes(type)) return { kind: "text" };
  const document = documentExtForMime(type);
  return document ? { kind: "document", document } : undefined;
}

/** Corrects the type of a file by its name. Browsers report different types for source files on different systems. */
export function withKnownType(file: File): File {
  const type = mimeTypeFromFileName(file.name);
  if (!type || attachmentKind(file.type)) return file;
  return new File([file], file.name, { type, lastModified: file.lastModified });
}
