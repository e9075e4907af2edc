import type { ExtractedImageRef } from "../../../../contract";

export type DocumentKind = "pdf" | "docx" | "doc" | "pptx" | "ppt" | "xlsx" | "xls";

/** What the host took out of a document when it was attached. */
export interface ExtractedDocument {
  originalKind: DocumentKind;
  /** the text's name among the chat's media */
  textRef?: string;
  /** the document's own */
  rawMediaRef?: string;
  imageRefs?: (Pick<ExtractedImageRef, "mediaRef" | "mime"> & Partial<ExtractedImageRef>)[];
  warnings?: string[];
  textChars?: number;
  pageCount?: number;
}

/** A file that goes with a message. Records of the chat fit as they are. */
export interface AttachmentInput {
  name?: string;
  media_type?: string;
  fileType?: string;
  /** or bare base64 text */
  dataUrl?: string;
  /** the copy's name among the chat's media */
  mediaRef?: string;
  projectRelPath?: string;
  /** where the user has the file */
  path?: string;
  textContent?: string;
  fileSize?: number;
  extracted?: ExtractedDocument;
  /** it was too large to take its text out */
  extractionSkipped?: boolean;
}
