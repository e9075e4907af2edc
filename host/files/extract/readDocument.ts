/*
 * Turns a path or bytes into text by handing the bytes to the reader for the extension, or to the
 * plain-text reader if none is listed. Whatever a reader returns passes through the same cut, so
 * the length limit doesn't depend on the format.
 */
import { readFile } from "node:fs/promises";
import { decodeAs, encodingOf } from "../../disk/textEncoding";
import { type DocumentText, MOST_CHARACTERS } from "./document";
import { readDocx } from "./readDocx";
import { readDoc, readXls } from "./readOldOffice";
import { readPdf } from "./readPdf";
import { readPptx } from "./readPptx";
import { readXlsx } from "./readXlsx";

const READERS: Record<string, (bytes: Uint8Array) => DocumentText | Promise<DocumentText>> = {
  pdf: readPdf,
  docx: readDocx,
  xlsx: readXlsx,
  pptx: readPptx,
  doc: readDoc,
  xls: readXls,
};

export async function readDocument(source: string | Uint8Array, extension: string): Promise<DocumentText> {
  if (extension === "ppt")
    return {
      text: "",
      warnings: [`The text of .${extension} files can't be read here. Saved as .${extension}x, it can.`],
    };
  const bytes = typeof source === "string" ? await readFile(source) : source;
  // The keys are lower case without a dot, so "PDF" or ".pdf" would be read as plain text.
  const read = READERS[extension];
  // The copy turns the Buffer from `readFile` into a plain Uint8Array, and keeps the caller's
  // bytes intact if a reader changes or detaches its input.
  return cut(await (read ? read(new Uint8Array(bytes)) : readPlainText(bytes)));
}

function cut(document: DocumentText): DocumentText {
  if (document.text.length <= MOST_CHARACTERS) return document;
  const warning = `Only the first ${MOST_CHARACTERS} characters were read.`;
  const text = document.text.slice(0, MOST_CHARACTERS);
  // The spread keeps the other fields, such as a PDF's `pageCount`.
  return { ...document, text, warnings: [...document.warnings, warning] };
}

function readPlainText(bytes: Uint8Array): DocumentText {
  const text = decodeAs(encodingOf(bytes), bytes);
  // This looks at the decoded text, not the bytes, since UTF-16 stores plain letters with zero
  // bytes.
  if (text.includes("\0")) throw new Error("It holds no text.");
  return { text, warnings: text.includes("\ufffd") ? ["Some characters couldn't be read."] : [] };
}
