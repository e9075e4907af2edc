import type { FileAttachment } from "../../../contract";

/** The fields of an attachment that are sent with a turn. */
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
