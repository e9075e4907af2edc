/*
 * Maps image types to the supported ones and builds image blocks from data URLs. An unsupported
 * type is labelled image/png, but the data itself isn't converted.
 */
import type { ContentBlock } from "../../../../contract";
import { LogCategory, logger } from "../../../core";

/** The image formats that every provider accepts. */
const SUPPORTED_IMAGE_MIMES = ["image/jpeg", "image/png", "image/gif", "image/webp"];

export function supportedImageMime(mime: string | null | undefined): string | undefined {
  // " image/JPG " becomes "image/jpeg", while null becomes an empty text that matches no format.
  const plain = mime?.trim().toLowerCase() ?? "";
  const named = plain === "image/jpg" ? "image/jpeg" : plain;
  return SUPPORTED_IMAGE_MIMES.find((supported) => supported === named);
}

export function normalizeImageMime(mime: string | null | undefined): string {
  const supported = supportedImageMime(mime);
  if (supported) return supported;
  logger.warn(
    LogCategory.CHAT,
    `Unsupported image MIME "${mime}" (normalized: "${mime?.trim().toLowerCase()}") — defaulting to "image/png" for API compatibility`,
  );
  return "image/png";
}

/** The data of a data URL. Any other text is returned unchanged. */
export const base64Of = (text: string): string =>
  text.startsWith("data:") ? text.slice(text.indexOf(",") + 1) : text;

export function imageDataUrlToBlock(text: string): Extract<ContentBlock, { type: "image" }> {
  // The type stands at the very beginning, so the long data needn't be searched. Text without a
  // "data:" prefix has no type here and counts as PNG.
  const [, mime] = /^data:([^;,]*)/i.exec(text.slice(0, 100)) ?? [];
  return {
    type: "image",
    source: { type: "base64", media_type: supportedImageMime(mime) ?? "image/png", data: base64Of(text) },
  };
}
