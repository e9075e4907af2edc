import { type FileHandle, open } from "node:fs/promises";

const MOST_BYTES = 30_000;

export interface OutputPart {
  text: string;
  /** where the next part begins */
  next: number;
  size: number;
}

const BEGUN_ANEW = /^\[The first (\d+) bytes are gone/;

/** How many bytes were removed from the file, according to its first line. */
async function countGone(file: FileHandle): Promise<number> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(50), 0, 50, 0);
  return Number(BEGUN_ANEW.exec(buffer.toString("latin1", 0, bytesRead))?.[1] ?? 0);
}

/** Empties the output file of a running command. Its first line then says how much is gone. */
export async function beginAnew(path: string): Promise<void> {
  const file = await open(path, "r+");
  try {
    const gone = (await countGone(file)) + (await file.stat()).size;
    const line = `[The first ${gone} bytes are gone, since the output had grown too long.]\n`;
    // The line is written before the file is cut. In an empty file it could overwrite what the command prints
    // meanwhile.
    await file.write(line, 0);
    await file.truncate(line.length);
  } finally {
    await file.close();
  }
}

/**
 * Reads a part of a growing file. A negative offset counts from the file's end. Other offsets include the removed
 * bytes. If an offset lies among these, the part begins where the file now begins.
 */
export async function readOutput(path: string, offset = 0): Promise<OutputPart> {
  const file = await open(path).catch(() => null);
  if (!file) return { text: "", next: 0, size: 0 };
  try {
    const gone = await countGone(file);
    const { size } = await file.stat();
    const from = Math.min(size, Math.max(0, offset < 0 ? size + offset : offset - gone));
    const buffer = Buffer.alloc(Math.min(MOST_BYTES, size - from));
    const { bytesRead } = await file.read(buffer, 0, buffer.length, from);
    return { text: buffer.toString("utf8", 0, bytesRead), next: gone + from + bytesRead, size: gone + size };
  } finally {
    await file.close();
  }
}
