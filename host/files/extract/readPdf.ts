/*
 * Extracts a PDF's text page by page, so that pages without text can be counted for a warning.
 */
import { extractText, getDocumentProxy } from "unpdf";
import type { DocumentText } from "./document";

export async function readPdf(bytes: Uint8Array): Promise<DocumentText> {
  const document = await getDocumentProxy(bytes);
  const { totalPages, text: pages } = await extractText(document, { mergePages: false });
  const empty = pages.filter((page) => !page.trim()).length;
  const warnings = empty
    ? [
        `${empty} of ${totalPages} pages hold no text, as scans do. With render=true, Read shows them as pictures.`,
      ]
    : [];
  // Numbers are given before empty pages drop out: if page 2 of 3 is empty, the marks are 1 and 3.
  const text = pages.flatMap((page, place) => (page.trim() ? [`[Page ${place + 1}]\n${page.trim()}`] : []));
  return { text: text.join("\n\n"), pageCount: totalPages, warnings };
}
