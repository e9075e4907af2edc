/*
 * Sets the size limits for uploads and picks file extensions for pictures and videos, with a
 * default for unknown types.
 */
import { isVideoMime } from "../../../catalogue";

/** What the composer takes. */

const MEGABYTE = 1024 * 1024;

export function maxUploadBytesForType(mime: string | null | undefined, supportsNativePdf = false): number {
  if (mime?.toLowerCase() !== "application/pdf") return 64 * MEGABYTE;
  // A PDF that the model reads itself may have 20 MB, otherwise 50.
  return (supportsNativePdf ? 20 : 50) * MEGABYTE;
}

const plainType = (mime: string | null | undefined): string =>
  (mime ?? "").split(";", 1)[0].trim().toLowerCase();

/**
 * "image/JPEG; q=1" gives "jpg".
 */
export const imageExtForMime = (mime: string | null | undefined): string =>
  ({ "image/jpeg": "jpg", "image/gif": "gif", "image/webp": "webp" })[plainType(mime)] ?? "png";

export const videoExtForMime = (mime: string | null | undefined): string =>
  isVideoMime(plainType(mime)) ? plainType(mime).replace("video/", "") : "mp4";
