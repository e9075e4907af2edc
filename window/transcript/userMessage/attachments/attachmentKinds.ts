/*
 * Tells what kind of attachment a file is, so that the components showing attachments share one
 * set of rules. The predicates go by MIME type, while documentCardKind also uses the format
 * recorded with an extraction.
 */
import type { FileAttachment } from "../../../../contract";
import { isVideoMime, TEXT_ATTACHMENT_MIMES } from "../../../catalogue";

export type DocumentCardKind = "word" | "excel" | "powerpoint" | "generic";

/** Identifies an attachment while its message is being edited. */
export const attachmentKey = ({ mediaRef, dataUrl, name }: FileAttachment): string =>
  mediaRef || dataUrl || name;

const typeOf = ({ fileType }: FileAttachment): string => fileType?.toLowerCase() ?? "";
export const isImageFile = (file: FileAttachment): boolean => typeOf(file).startsWith("image/");
export const isPdfFile = (file: FileAttachment): boolean => typeOf(file) === "application/pdf";
export const isVideoFile = (file: FileAttachment): boolean => isVideoMime(file.fileType);
/** Plain text files, which are listed without a preview. */
export const isTextFile = (file: FileAttachment): boolean =>
  !file.extracted && TEXT_ATTACHMENT_MIMES.includes(typeOf(file));

const KINDS: readonly [kind: DocumentCardKind, formats: RegExp, type: RegExp][] = [
  ["excel", /^xlsx?$/, /sheet|ms-?excel/],
  ["powerpoint", /^pptx?$/, /presentation|powerpoint/],
  ["word", /^docx?$/, /word/],
];

export function documentCardKind(file: FileAttachment): DocumentCardKind | undefined {
  if (isPdfFile(file) || isImageFile(file) || isVideoFile(file)) return undefined;
  // The recorded format wins over the MIME type: "docx" gives "word" whatever the type says.
  // Without an extraction, a type such as "application/msword" decides.
  const format = file.extracted?.originalKind ?? "";
  const known =
    KINDS.find(([, formats]) => formats.test(format)) ?? KINDS.find(([, , type]) => type.test(typeOf(file)));
  // An extracted file of an unknown format still gets a generic card, any other unknown file gets
  // none.
  return known?.[0] ?? (file.extracted ? "generic" : undefined);
}
