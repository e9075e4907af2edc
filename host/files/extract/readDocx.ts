import type { DocumentText } from "./document";
import { countPictures, openOfficeFile, readXml } from "./officeFile";

/** The text of a Word document: a line for each paragraph, and one for each row of a table. */
export function readDocx(bytes: Uint8Array): DocumentText {
  const file = openOfficeFile(bytes);
  const lines: string[] = [];
  /** the cells of the table rows that are open, the innermost last */
  const rows: string[][] = [];
  let paragraph = "";
  let isText = false;

  readXml(file.part("word/document.xml"), {
    open: (name, attributes) => {
      if (name === "p") paragraph = "";
      else if (name === "t") isText = true;
      else if (name === "tab") paragraph += "\t";
      else if (name === "br") paragraph += "\n";
      else if (name === "tr") rows.push([]);
      else if (name === "tc") rows.at(-1)?.push("");
      else if (name === "pStyle") {
        const level = attributes["w:val"]?.match(/^Heading([1-6])$/)?.[1];
        if (level) paragraph = `${"#".repeat(Number(level))} `;
      }
    },
    close: (name) => {
      if (name === "t") isText = false;
      const row = rows.at(-1);
      if (name === "p") {
        if (!row) lines.push(paragraph);
        else if (paragraph) row[row.length - 1] += (row.at(-1) ? " " : "") + paragraph;
      } else if (name === "tr" && rows.pop()) lines.push((row ?? []).join(" | "));
    },
    text: (text) => {
      if (isText) paragraph += text;
    },
  });
  return { text: tidy(lines), warnings: countPictures(file) };
}

/** Blank paragraphs are spacing; one of them is enough. */
const tidy = (lines: string[]) =>
  lines
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim();
