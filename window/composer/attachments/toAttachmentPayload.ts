import type { FileAttachment } from "../../../contract";
import { fileSystemService } from "../../files";

/**
 * The fields of an attachment that are sent with a turn. If the user has deleted the file since they attached it, its
 * path is left out, so that the model reads the chat's copy.
 */
export async function toAttachmentPayload({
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
}: FileAttachment): Promise<FileAttachment> {
  const isDeleted =
    path && projectRelPath && (await fileSystemService.getFileLastModified(path).catch(() => 0)) === null;
  return {
    name,
    ...(isDeleted ? { path: "" } : { path, projectRelPath }),
    fileType,
    fileSize,
    dataUrl,
    mediaRef,
    textContent,
    extracted,
    extractionSkipped,
  };
}
