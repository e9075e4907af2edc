import type { FileAttachment } from "../../../../contract";

type FileFields =
  | "path"
  | "fileType"
  | "fileSize"
  | "dataUrl"
  | "mediaRef"
  | "projectRelPath"
  | "textContent"
  | "extracted"
  | "extractionSkipped";

/** A file that is sent with a message. A chat's stored attachments have this form as well. */
export interface AttachmentInput extends Partial<Pick<FileAttachment, FileFields>> {
  name?: string;
  media_type?: string;
}
