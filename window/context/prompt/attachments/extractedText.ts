/*
 * Chooses which copy of an extracted document the model should open, the plain text or the
 * document itself, and writes the tag and notes to match. The choice is made once and then passed
 * on, because the tag's path and size and the wording of the closing note must all speak of the
 * same file. The tag comes first and the notes follow in a fixed order. If the attachment brings
 * its text along, that text replaces the reference, and only the page hint and the warnings
 * remain.
 */
import type { DocumentKind, ExtractedDocument } from "../../../../contract";
import { escapeMarkupAttribute } from "../../../../contract";
import { canModelLoadSkill } from "../../../extensions";
import { chatMediaRelPath } from "../../tools/chatFolders";
import { attachedFileRefTag, attachedFileStart, inlineAttachedFileText } from "./attachedFileTags";
import { supportedImageMime } from "./imageBlocks";
import type { AttachmentInput } from "./types";

/** Describes documents whose text the host has extracted. */

/** The skill for each kind of document. Notes only mention those that the user has. */
export const DOCUMENT_SKILLS: Record<DocumentKind, string> = {
  pdf: "pdf-extraction",
  docx: "docx-manipulation",
  doc: "docx-manipulation",
  pptx: "pptx-manipulation",
  ppt: "pptx-manipulation",
  xlsx: "xlsx-manipulation",
  xls: "xlsx-manipulation",
};

/**
 * These phrases are set into sentences after "has no" and after "for", so a new one must read well
 * in both places.
 */
const EXTRACTION_LOSSES: Record<DocumentKind, string> = {
  pdf: "form field values or table structure",
  docx: "formatting, page layout or pictures",
  doc: "styles, headings, or table structure",
  pptx: "presentation order, hidden slides or tables",
  ppt: "slide structure or shape positions",
  xlsx: "cell coordinates, hidden sheets or merged cells",
  xls: "cell coordinates or formulas",
};

/** The kinds of documents that the skills can open directly. */
const RAW_DOCUMENT_KINDS: ReadonlySet<DocumentKind> = new Set(["pdf", "docx", "pptx", "xlsx"]);

export interface DocumentReader {
  chatId: string;
  /**
   * Puts the PDF itself before its extracted text. Other kinds of documents ignore this.
   */
  supportsNativePdf: boolean;
  /**
   * If false, images are still listed, but with advice to switch models, and the hint about
   * rendering pages is left out.
   */
  supportsImage: boolean;
}

/** Returns a tag for the document, followed by notes about it. Returns an empty list if nothing was extracted. */
export function extractedAttachmentText(attachment: AttachmentInput, reader: DocumentReader): string[] {
  const { extracted, projectRelPath, name, textContent } = attachment;
  if (!extracted) return [];
  const mediaPath = (ref: string | undefined) => (ref ? chatMediaRelPath(reader.chatId, ref) : undefined);
  const textPath = mediaPath(extracted.textRef);
  const rawPath = projectRelPath || mediaPath(extracted.rawMediaRef);
  const primary = choosePath(extracted.originalKind, textPath, rawPath, reader);
  // The notes stand in square brackets on one line, so a bracket or line break in the name would
  // break their form.
  const shown = (name || "attachment").replace(/[[\]\r\n\u2028\u2029]+/g, " ");
  // Numbers are given before unsupported images are filtered out, so gaps can occur: if the second
  // of three is a TIFF, the others stay 1 and 3.
  const images = (extracted.imageRefs ?? []).map((ref, place) => ({ ...ref, index: ref.index ?? place + 1 }));

  const warnings = (extracted.warnings ?? []).map((warning) => `[Note for ${shown}: ${warning}]`);
  const pages =
    primary && extracted.originalKind === "pdf" && reader.supportsImage
      ? [describePages(shown, extracted.pageCount)]
      : [];
  // Returns early: the image list and the skill note are only for text that the model has yet to
  // open.
  if (textContent) return [inlineAttachedFileText(name, textContent, rawPath), ...pages, ...warnings];

  return [
    ...(primary ? [documentTag(attachment, extracted, primary, primary === textPath, images, reader)] : []),
    ...pages,
    ...images
      .filter(({ mime }) => !supportedImageMime(mime))
      .map(
        ({ mime }) =>
          `[Note for ${shown}: an embedded image in an unsupported format (${mime}) was omitted.]`,
      ),
    ...warnings,
    ...(primary ? [skillNote(shown, extracted, primary, rawPath)] : []),
  ];
}

function choosePath(
  kind: DocumentKind,
  textPath: string | undefined,
  rawPath: string | undefined,
  { supportsNativePdf }: DocumentReader,
): string | undefined {
  // A document with only images has no text, so the path of the document itself is used.
  if (kind !== "pdf") return textPath ?? rawPath;
  // Either choice falls back to the other copy, so the result is undefined only if both are
  // missing.
  return supportsNativePdf ? (rawPath ?? textPath) : (textPath ?? rawPath);
}

type IndexedImage = { index: number; mediaRef: string; mime: string; source?: string };

function documentTag(
  { name, path, projectRelPath, fileSize = 0 }: AttachmentInput,
  { textChars }: ExtractedDocument,
  primary: string,
  isText: boolean,
  images: readonly IndexedImage[],
  { chatId, supportsImage }: DocumentReader,
): string {
  // The size must fit the file that the path names: for 50 extracted characters from a file of
  // size 900, the text gets 50 and the document 900.
  const size = isText ? (textChars ?? fileSize) : fileSize;
  const sourcePath = projectRelPath ? undefined : path?.trim();
  const viewable = images.filter(({ mime }) => supportedImageMime(mime));
  if (viewable.length === 0) return attachedFileRefTag(name, primary, size, sourcePath);
  const how = supportsImage
    ? "(Read a path below to view it):"
    : "(not viewable with the current model — switch to a vision-capable model to read them):";
  const lines = viewable.map(({ index, mediaRef, mime, source }) => {
    // "page-2" becomes " — page 2". A missing source or one of another form doesn't match, and the
    // line then names no place.
    const [, kind, number] = /^(page|slide)-(\d+)$/.exec(source ?? "") ?? [];
    const place = kind ? ` — ${kind} ${number}` : "";
    // This path stands between the tags rather than in an attribute, so it has to be escaped here.
    const imagePath = escapeMarkupAttribute(chatMediaRelPath(chatId, mediaRef));
    return `  [image:${index}] ${imagePath} (${escapeMarkupAttribute(supportedImageMime(mime) ?? mime)})${place}`;
  });
  return [
    `${attachedFileStart(name, primary, size, sourcePath)}>`,
    `${viewable.length} embedded image${viewable.length === 1 ? "" : "s"} ${how}`,
    ...lines,
    "</attached_file>",
  ].join("\n");
}

/**
 * An unknown page count, or 0, is left out of the hint.
 */
const describePages = (shown: string, pageCount: number | undefined): string =>
  `[${shown}: ${pageCount ? `${pageCount} pages. ` : ""}Read it with pages="N" for a page's text, or pages="N" and render=true to see that page as an image (charts, diagrams, scans, layout).]`;

function skillNote(
  shown: string,
  { originalKind, rawMediaRef }: ExtractedDocument,
  primary: string,
  rawPath: string | undefined,
): string {
  const skill = `\`${DOCUMENT_SKILLS[originalKind]}\` skill`;
  const loss = EXTRACTION_LOSSES[originalKind];
  const hasSkill = canModelLoadSkill(DOCUMENT_SKILLS[originalKind]);
  // The document itself is only offered if the skills can open its kind and a copy is stored. A
  // .ppt file, for example, just gets the note on what its text lacks.
  if (!RAW_DOCUMENT_KINDS.has(originalKind) || !rawMediaRef || !rawPath)
    return `[${shown}: extracted text has no ${loss}${hasSkill ? `; load the ${skill} for those` : ""}.]`;
  const how = hasSkill ? `load the ${skill} and run its scripts` : "run a script of your own";
  // The quotes mark where the path ends, even if it has spaces.
  const original = JSON.stringify(rawPath);
  return primary === rawPath
    ? `[${shown}: for ${loss}, ${how} on ${original}.]`
    : `[${shown}: the path above is a flattened text copy with no ${loss}. The document itself is ${original}: ${how} on that path to read it fully or to write a changed version.]`;
}
