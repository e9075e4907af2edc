import { isUtf8 } from "node:buffer";

export type TextEncoding = "utf-8" | "utf-16le" | "windows-1252";

/** Bytes that no text in Windows-1252 contains: the zero byte, and those that stand for no character. */
const NEVER_IN_WINDOWS = [0, 0x81, 0x8d, 0x8f, 0x90, 0x9d];

/**
 * In Western texts, letters beyond ASCII stand alone or in pairs. Where most stand in longer rows, it's another encoding,
 * as of Russian or Chinese. Taken for Windows-1252, such a text would be lost once somebody adds a word to it.
 */
const isWestern = (rows: string[]): boolean =>
  rows.filter(({ length }) => length > 2).length <= rows.length / 2;

/** The encoding is guessed from this many rows of letters beyond ASCII, since a long text can have very many. */
const MOST_ROWS = 2000;

function firstRows(bytes: Uint8Array): string[] {
  const rows: string[] = [];
  const letters = Buffer.from(bytes).toString("latin1");
  for (const [row] of letters.matchAll(/[\x80-\xff]+/g)) if (rows.push(row) === MOST_ROWS) break;
  return rows;
}

/**
 * Guesses the encoding of a text. UTF-16, in which PowerShell writes files, is known by its byte order mark. If another
 * text isn't valid UTF-8, it usually is Windows-1252, as in Excel's CSV files. But if most of its letters beyond ASCII
 * are valid UTF-8, it's a damaged UTF-8 text.
 */
export function encodingOf(bytes: Uint8Array): TextEncoding {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return "utf-16le";
  if (isUtf8(bytes) || NEVER_IN_WINDOWS.some((byte) => bytes.includes(byte))) return "utf-8";
  const rows = firstRows(bytes);
  const text = new TextDecoder().decode(Buffer.from(rows.join(" "), "latin1"));
  const count = (letters: RegExp) => text.match(letters)?.length ?? 0;
  const isDamaged = count(/[\x80-\uFFFC]/g) >= count(/\uFFFD/g);
  return !isDamaged && isWestern(rows) ? "windows-1252" : "utf-8";
}

/** Without `stream`, some versions of Node read Windows-1252 as Latin-1, which has no "€" and no "–". */
export const decodeAs = (encoding: string | undefined, bytes: Uint8Array): string =>
  new TextDecoder(encoding).decode(bytes, { stream: true });

/** The text of a file's bytes. A byte order mark stays in it, and U+FFFD stands for bytes that can't be read. */
export function decodeText(bytes: Uint8Array): string {
  const encoding = encodingOf(bytes);
  if (encoding === "windows-1252") return decodeAs(encoding, bytes);
  return new TextDecoder(encoding, { ignoreBOM: true }).decode(bytes);
}

/** Whether writing `text`, which was read from these bytes, would give the same bytes again. */
export const isExact = (text: string, bytes: Uint8Array): boolean =>
  !text.includes("\uFFFD") || isUtf8(bytes);

/** Like git, this takes a file for text if there is no zero character near its beginning. */
const LOOKED_AT_BYTES = 8192;

/** `bytes` can be a whole file or its beginning. */
export const isBinary = (bytes: Uint8Array): boolean =>
  decodeText(bytes.subarray(0, LOOKED_AT_BYTES)).includes("\0");

/** The text of lines from several files or versions, each of which may have an encoding of its own. */
export function decodeLines(bytes: Buffer): string {
  if (isUtf8(bytes)) return bytes.toString("utf8");
  let text = "";
  for (let start = 0; start < bytes.length; ) {
    const end = bytes.indexOf("\n", start) + 1 || bytes.length;
    text += decodeText(bytes.subarray(start, end));
    start = end;
  }
  return text;
}

const WINDOWS_LETTERS = decodeAs(
  "windows-1252",
  Uint8Array.from({ length: 256 }, (_, byte) => byte),
);

/** Returns null if the text has a character that the encoding lacks. */
export function encodeText(text: string, encoding: TextEncoding): Buffer | null {
  if (encoding !== "windows-1252") return Buffer.from(text, encoding);
  let fits = true;
  const codes = text.replace(/[\x80-\x9f\u{100}-\u{10ffff}]/gu, (character) => {
    const code = WINDOWS_LETTERS.indexOf(character);
    fits &&= code >= 0;
    return String.fromCharCode(code);
  });
  return fits ? Buffer.from(codes, "latin1") : null;
}
