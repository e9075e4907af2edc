/** A type of file that a model can see. Of all other files, it only gets the text. */
export interface MediaType {
  kind: "image" | "pdf";
  mimeType: string;
}

const SIGNATURES: [offset: number, bytes: string, MediaType][] = [
  [0, "\x89PNG\r\n", { kind: "image", mimeType: "image/png" }],
  [0, "\xff\xd8\xff", { kind: "image", mimeType: "image/jpeg" }],
  [0, "GIF8", { kind: "image", mimeType: "image/gif" }],
  [8, "WEBP", { kind: "image", mimeType: "image/webp" }],
  [0, "%PDF-", { kind: "pdf", mimeType: "application/pdf" }],
];

/** Finds a file's type by its first bytes, since names are often wrong. */
export const mediaTypeOf = (start: Buffer): MediaType | undefined =>
  SIGNATURES.find(([offset, bytes]) =>
    start.subarray(offset, offset + bytes.length).equals(Buffer.from(bytes, "latin1")),
  )?.[2];
