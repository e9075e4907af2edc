import type { FileAttachment } from "../../../contract";
import { ingestAttachmentFile } from "./ingestAttachmentFile";
import type { IngestionContext } from "./ingestionContext";
import { LARGE_TEXT_ATTACHMENT_CHARS } from "./uploadLimits";

/** Replaces a long text that was moved into a file. */
export const LARGE_TEXT_NOTE = "[Large input saved as an attached file — read it in chunks if needed.]";

/** Moves a text that is too long for a prompt into a file. If that fails, the text is returned unchanged. */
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
