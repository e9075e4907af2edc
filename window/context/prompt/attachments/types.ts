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

/** A file that goes with a message. The records of a chat fit as they are. */
export interface AttachmentInput extends Partial<Pick<FileAttachment, FileFields>> {
  name?: string;
  media_type?: string;
}
