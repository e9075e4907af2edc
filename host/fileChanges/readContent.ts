import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { openToRead } from "../disk/readFile";
import { decodeText, isBinary, isExact } from "../disk/textEncoding";

/**
 * In the review, the user looks through the changes that agents have made to files. This is a file's content as the
 * review shows it.
 */
export interface ReviewText {
  text: string;
  /** whether writing `text` in the file's encoding gives exactly its bytes */
  isExact: boolean;
  /** hash of the file's bytes */
  hash: string;
  /** in bytes; only set if `text` just names the content, because it's large or no text */
  size?: number;
}

export interface Content extends ReviewText {
  mode: number;
}

/** Of larger files, the review only shows the size. */
export const LARGEST_SHOWN_BYTES = 10 * 1024 * 1024;

export const hashOfBytes = (content: string | Buffer): string =>
  createHash("sha256").update(content).digest("hex");

/**
 * The review shows this line in place of the text of a large or binary file. It contains the hash of the file's
 * content, so the line changes whenever the file does.
 */
const nameContent = (kind: string, size: number, hash: string): ReviewText => ({
  text: `${kind}, ${size.toLocaleString("en")} bytes (${hash.slice(0, 12)})\n`,
  isExact: false,
  hash,
  size,
});

export function reviewTextOf(bytes: Buffer): ReviewText {
  const hash = hashOfBytes(bytes);
  if (isBinary(bytes)) return nameContent("Binary file", bytes.length, hash);
  const text = decodeText(bytes);
  // A byte order mark is no part of the text. As a change of its own, it would be decided on without being shown.
  return { text: text.replace(/^\uFEFF/, ""), isExact: isExact(text, bytes), hash };
}

/** What is being read, and the latest content of files that aren't text. `stamp` tells the file's state. */
const lastRead = new Map<string, { stamp: string; content: Promise<Content | null> }>();

/** Photos and the like are large and seldom change, so they're only read again if they have changed. */
export async function readContent(path: string): Promise<Content | null> {
  const stamp = await stampOf(path);
  const known = lastRead.get(path);
  if (stamp && known?.stamp === stamp) return known.content;
  const reading = readAnew(path);
  if (stamp) lastRead.set(path, { stamp, content: reading });
  const content = await reading;
  if (content?.size === undefined) lastRead.delete(path);
  return content;
}

async function readAnew(path: string): Promise<Content | null> {
  try {
    const stats = await stat(path);
    // If a folder or a device is in the file's place, the file itself is gone.
    if (!stats.isFile()) return null;
    const mode = stats.mode & 0o7777;
    if (stats.size > LARGEST_SHOWN_BYTES)
      return { ...nameContent("Large file", stats.size, await hashOfFile(path)), mode };
    return { ...reviewTextOf(await readFile(path)), mode };
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === "ENOENT" || code === "ENOTDIR") return null;
    // The reason is shown instead of the file's text. If this function threw the error, the review couldn't show any
    // other file either.
    return { text: `${message}\n`, isExact: false, hash: `unreadable ${code}`, mode: 0 };
  }
}

async function hashOfFile(path: string): Promise<string> {
  const hash = createHash("sha256");
  for await (const chunk of (await openToRead(path)).createReadStream()) hash.update(chunk);
  return hash.digest("hex");
}

/** How coarse a file's time can be: two changes within this span can leave the same time. */
const CLOCK_TICK_MS = 100;

/**
 * Identifies a file's state by its size and times. Returns undefined just after a change, since another change could
 * leave the same time.
 */
async function stampOf(filePath: string): Promise<string | undefined> {
  const stats = await stat(filePath, { bigint: true }).catch(() => null);
  if (!stats || Date.now() - Number(stats.ctimeMs) < CLOCK_TICK_MS) return undefined;
  return `${stats.ino} ${stats.size} ${stats.mtimeNs} ${stats.ctimeNs}`;
}

const hashes = new Map<string, { stamp: string; hash: string | null }>();

/** Returns the hash of the file's content, or null without a file. The file is only read if it has changed since. */
export async function readHash(filePath: string): Promise<string | null> {
  const stamp = await stampOf(filePath);
  const known = hashes.get(filePath);
  if (stamp && known?.stamp === stamp) return known.hash;
  const hash = (await readContent(filePath))?.hash ?? null;
  if (stamp) hashes.set(filePath, { stamp, hash });
  return hash;
}

/** Whether the text shows a merge's conflicts, as Git writes them. */
export const holdsConflict = (content: { text: string } | null): boolean =>
  /^<{7} /m.test(content?.text ?? "");
