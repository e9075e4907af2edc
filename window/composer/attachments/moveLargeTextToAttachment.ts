import type { FileAttachment } from "../../../contract";
import { ingestAttachmentFile } from "./ingestAttachmentFile";
import type { IngestionContext } from "./ingestionContext";
import { LARGE_TEXT_ATTACHMENT_CHARS } from "./uploadLimits";

/** Stands in the prompt for a text that went into a file. */
export const LARGE_TEXT_NOTE = "[Large input saved as an attached file — read it in chunks if needed.]";

/** A text too long for a prompt becomes a file. When that fails, the text comes back as it is. */
export async function moveLargeTextToAttachment(
  text: string,
  context: IngestionContext,
  now = Date.now(),
): Promise<{ text: string; attachment?: FileAttachment }> {
  if (text.length <= LARGE_TEXT_ATTACHMENT_CHARS) return { text };
  const file = new File([text], `pasted-${now}.txt`, { type: "text/plain" });
  const attachment = await ingestAttachmentFile(file, context);
  return attachment ? { text: LARGE_TEXT_NOTE, attachment } : { text };
}
