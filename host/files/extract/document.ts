/** The most text that is read from a document. Documents are compressed, so a small file can hold any amount. */
export const MOST_CHARACTERS = 10_000_000;

/** What could be read of a document. */
export interface DocumentText {
  text: string;
  /** of a PDF */
  pageCount?: number;
  /** what the text leaves out, in plain words */
  warnings: string[];
}
