/** What could be read of a document. */
export interface DocumentText {
  text: string;
  /** of a PDF */
  pageCount?: number;
  /** what the text leaves out, in plain words */
  warnings: string[];
}
