const MIB = 1_048_576;
const MAX_UPLOAD_BYTES = 64 * MIB;

/** A document larger than this is attached as it is, and the agent reads it itself. */
export const MAX_EXTRACTION_BYTES = 25 * MIB;

/** A text up to this length stands in the message: a note on where to read it would hardly cost less. */
export const SHORT_ATTACHMENT_CHARS = 8000;

/** Text that is longer travels as a file. */
export const LARGE_TEXT_ATTACHMENT_CHARS = 50_000;

export const MAX_IMAGES_PER_MESSAGE = 20;

/** The limit for all MCP resources of a message together, and for all its terminal output together. */
export const MAX_PROMPT_CONTEXT_CHARS = 500_000;

export function maxUploadBytesForType(mime: string, supportsNativePdf: boolean): number {
  if (mime !== "application/pdf") return MAX_UPLOAD_BYTES;
  return (supportsNativePdf ? 20 : 50) * MIB;
}

export const formatUploadLimit = (bytes: number): string => `${Math.round(bytes / MIB)} MB`;
