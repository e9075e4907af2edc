import { isVideoMime } from "../../../catalogue";

/** What the composer takes. */

const MEGABYTE = 1024 * 1024;

/** A document beyond this size is attached without taking its text out. */
export const EXTRACTION_SKIP_BYTES = 25 * MEGABYTE;
/** Longer text that is typed or pasted becomes an attachment. */
export const LARGE_TEXT_ATTACHMENT_CHARS = 50_000;

export function maxUploadBytesForType(mime: string | null | undefined, supportsNativePdf = false): number {
  if (mime?.toLowerCase() !== "application/pdf") return 64 * MEGABYTE;
  return (supportsNativePdf ? 20 : 50) * MEGABYTE;
}

const plainType = (mime: string | null | undefined): string =>
  (mime ?? "").split(";", 1)[0].trim().toLowerCase();

export const imageExtForMime = (mime: string | null | undefined): string =>
  ({ "image/jpeg": "jpg", "image/gif": "gif", "image/webp": "webp" })[plainType(mime)] ?? "png";

export const videoExtForMime = (mime: string | null | undefined): string =>
  isVideoMime(plainType(mime)) ? plainType(mime).replace("video/", "") : "mp4";
