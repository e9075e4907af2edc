/*
 * Reads the older binary Word and Excel formats with libraries that are loaded only when such a
 * file comes up.
 */
import type { DocumentText } from "./document";

export async function readDoc(bytes: Uint8Array): Promise<DocumentText> {
  const { default: WordExtractor } = await import("word-extractor");
  const document = await new WordExtractor().extract(Buffer.from(bytes));
  const parts = [document.getBody(), document.getFootnotes(), document.getEndnotes()];
  return {
    text: parts
      .map((part) => part.trim())
      .filter(Boolean)
      .join("\n\n"),
    warnings: [],
  };
}

export async function readXls(bytes: Uint8Array): Promise<DocumentText> {
  const { read, utils } = await import("@e965/xlsx");
  const sheets = Object.entries(read(bytes, { type: "array" }).Sheets);
  // Tabs separate the cells. A cell that itself contains a tab or line break is put in quotes, as
  // in CSV.
  const texts = sheets.map(([name, sheet]) => `[Sheet: ${name}]\n${utils.sheet_to_csv(sheet, { FS: "\t" })}`);
  return { text: texts.join("\n\n"), warnings: [] };
}
