import type { FileAttachment } from "../../../contract";

/** What of an attachment goes with a turn. */
export const toAttachmentPayload = ({
  name,
  path,
  fileType,
  fileSize,
  dataUrl,
  mediaRef,
  projectRelPath,
  textContent,
  extracted,
  extractionSkipped,
}: FileAttachment): FileAttachment => ({
  name,
  path,
  fileType,
  fileSize,
  dataUrl,
  mediaRef,
  projectRelPath,
  textContent,
  extracted,
  extractionSkipped,
});
