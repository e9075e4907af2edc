import type { FileAttachment } from "../../../contract";
import { ingestAttachmentFile } from "./ingestAttachmentFile";
import type { IngestionContext } from "./ingestionContext";
import { LARGE_TEXT_ATTACHMENT_CHARS } from "./uploadLimits";

const PLACEHOLDER = "[Large input saved as an attached file — read it in chunks if needed.]";

/** A text too long for a prompt becomes a file. When that fails, the text comes back as it is. */
export async function moveLargeTextToAttachment(
  text: string,
  context: IngestionContext,
  now = Date.now(),
): Promise<{ text: string; attachment?: FileAttachment }> {
  if (text.length <= LARGE_TEXT_ATTACHMENT_CHARS) return { text };
  const file = new File([text], `pasted-${now}.txt`, { type: "text/plain" });
  const attachment = await ingestAttachmentFile(file, context);
  return attachment ? { text: PLACEHOLDER, attachment } : { text };
}
