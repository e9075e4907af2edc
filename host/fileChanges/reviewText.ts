import { decodeText, isBinary, isExact } from "../disk/textEncoding";

/**
 * In the review, the user looks through the changes that agents have made to files. This is a file's content as the
 * review shows it.
 */
export interface ReviewText {
  text: string;
  /** whether writing `text` in the file's encoding gives exactly its bytes */
  isExact: boolean;
}

/** Of larger files, the review only shows the size. */
export const LARGEST_SHOWN_BYTES = 10 * 1024 * 1024;

/**
 * The review shows this line in place of the text of a large or binary file. It contains the hash of the file's
 * content, so the line changes whenever the file does.
 */
export const nameContent = (kind: string, size: number, hash: string): ReviewText => ({
  text: `${kind}, ${size.toLocaleString("en")} bytes (${hash.slice(0, 12)})\n`,
  isExact: false,
});

export function reviewTextOf(bytes: Buffer, hash: string): ReviewText {
  if (isBinary(bytes)) return nameContent("Binary file", bytes.length, hash);
  const text = decodeText(bytes);
  // A byte order mark is no part of the text. As a change of its own, it would be decided on without being shown.
  return { text: text.replace(/^\uFEFF/, ""), isExact: isExact(text, bytes) };
}
