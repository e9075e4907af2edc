/** The most text that is read from a document. A small compressed file can contain a huge text. */
export const MOST_CHARACTERS = 10_000_000;

export interface DocumentText {
  text: string;
  /** only for a PDF */
  pageCount?: number;
  /** what is missing from the text, in plain words */
  warnings: string[];
}
