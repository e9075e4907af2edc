import { isAscii } from "node:buffer";
import { constants } from "node:fs";
import { type FileHandle, open, stat } from "node:fs/promises";
import { hostText } from "../../contract";
import { ignoreMissing } from "../storage/ignoreMissing";
import { contentType } from "./contentType";
import { decodeText, encodingOf, type TextEncoding } from "./textEncoding";

export const NOT_A_FILE = "NOT_A_FILE";

/** Opens a file or folder. A pipe or device is refused, since reading from it could take for ever. */
export async function openToRead(path: string): Promise<FileHandle> {
  const file = await open(path, constants.O_RDONLY | constants.O_NONBLOCK);
  const stats = await file.stat();
  if (stats.isFile() || stats.isDirectory()) return file;
  await file.close();
  throw Object.assign(new Error(hostText("fileIsDevice", { path })), { code: NOT_A_FILE });
}

export async function readBytes(path: string): Promise<Buffer> {
  const file = await openToRead(path);
  try {
    return await file.readFile();
  } finally {
    await file.close();
  }
}

/** Returns null for a missing file, and throws for every other problem. */
export async function readText(path: string): Promise<string | null> {
  const bytes = await readBytes(path).catch(ignoreMissing);
  return bytes ? decodeText(bytes) : null;
}

/** Files are read in chunks of this size where they needn't be in memory as a whole. */
const CHUNK_BYTES = 256 * 1024;

const readChunks = async (path: string): Promise<AsyncIterable<Buffer>> =>
  (await openToRead(path)).createReadStream({ highWaterMark: CHUNK_BYTES });

/** Like `encodingOf`, for a chunk of a file. Returns undefined if the chunk only contains ASCII characters. */
function encodingOfChunk(chunk: Buffer): TextEncoding | undefined {
  // A full chunk may end in the middle of a character, so its last bytes don't count.
  const whole = chunk.length < CHUNK_BYTES ? chunk : chunk.subarray(0, -3);
  return isAscii(whole) ? undefined : encodingOf(whole);
}

/** Reads only as much of the file as it takes to guess its encoding. */
export async function encodingOfFile(path: string): Promise<TextEncoding> {
  for await (const chunk of await readChunks(path)) {
    const encoding = encodingOfChunk(chunk);
    if (encoding) return encoding;
  }
  return "utf-8";
}

/** Reads a text of any length, without its byte order mark. The pieces can end anywhere in a line. */
export async function* readInPieces(path: string): AsyncGenerator<string> {
  let decoder = new TextDecoder();
  /** undefined as long as the file has only ASCII characters */
  let encoding: TextEncoding | undefined;
  for await (const chunk of await readChunks(path)) {
    encoding ??= encodingOfChunk(chunk);
    if (encoding && encoding !== decoder.encoding) decoder = new TextDecoder(encoding);
    yield decoder.decode(chunk, { stream: true });
  }
  yield decoder.decode();
}

/** The largest file that is read as a data URL. A larger one would delay everything else that Vantre's window gets. */
const LARGEST_DATA_URL = 32 * 1024 * 1024;

export async function readAsDataUrl(path: string): Promise<string> {
  const { size } = await stat(path);
  if (size > LARGEST_DATA_URL)
    throw new Error(hostText("fileTooLargeToShow", { size: Math.round(size / 2 ** 20) }));
  const type = contentType(path).split(";")[0];
  return `data:${type};base64,${(await readBytes(path)).toString("base64")}`;
}

/** Null if the file is missing or can't be examined. */
export const fileFacts = (path: string): Promise<{ size: number; modifiedAt: number } | null> =>
  stat(path).then(
    ({ size, mtimeMs }) => ({ size, modifiedAt: mtimeMs }),
    () => null,
  );

export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (stats) => stats.isDirectory(),
    () => false,
  );
