const MIB = 1_048_576;
const MAX_UPLOAD_BYTES = 64 * MIB;

/** Larger documents are attached unchanged, and the agent reads them itself. */
export const MAX_EXTRACTION_BYTES = 25 * MIB;

/** Text up to this length is put into the message, since a reference to its file would hardly be shorter. */
export const SHORT_ATTACHMENT_CHARS = 8000;

/** Longer text is sent as a file. */
export const LARGE_TEXT_ATTACHMENT_CHARS = 50_000;

/** The limit for all MCP resources of a message together. Its terminal output has a second, equal limit. */
export const MAX_PROMPT_CONTEXT_CHARS = 500_000;

export function maxUploadBytesForType(mime: string, supportsNativePdf: boolean): number {
  if (mime !== "application/pdf") return MAX_UPLOAD_BYTES;
  return (supportsNativePdf ? 20 : 50) * MIB;
}

export const formatUploadLimit = (bytes: number): string => `${Math.round(bytes / MIB)} MB`;
