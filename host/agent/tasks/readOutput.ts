import { open } from "node:fs/promises";

const MOST_BYTES = 30_000;

export interface OutputPart {
  text: string;
  /** where the next part begins */
  next: number;
  size: number;
}

/** Reads a part of a growing file. A negative offset counts from the end. */
export async function readOutput(path: string, offset = 0): Promise<OutputPart> {
  const file = await open(path).catch(() => null);
  if (!file) return { text: "", next: 0, size: 0 };
  try {
    const { size } = await file.stat();
    // An offset beyond the end means that the file was emptied meanwhile.
    const from = offset < 0 ? Math.max(0, size + offset) : offset > size ? 0 : offset;
    const buffer = Buffer.alloc(Math.min(MOST_BYTES, size - from));
    const { bytesRead } = await file.read(buffer, 0, buffer.length, from);
    let end = bytesRead;
    // If more follows, the last character is left to the next part, since it may be cut off.
    if (from + end < size) while (end > 1 && (buffer[--end] & 0xc0) === 0x80);
    return { text: buffer.toString("utf8", 0, end), next: from + end, size };
  } finally {
    await file.close();
  }
}
