import { open } from "node:fs/promises";

/**
 * Reads a file in another thread from start to end. Node's own function reads it in pieces, and joining
 * those holds the host's loop.
 */
export async function readLargeFile(path: string): Promise<Buffer> {
  const file = await open(path);
  try {
    const content = Buffer.allocUnsafeSlow((await file.stat()).size);
    let length = 0;
    while (length < content.length) {
      const { bytesRead } = await file.read(content, length, content.length - length, length);
      if (bytesRead === 0) break;
      length += bytesRead;
    }
    return content.subarray(0, length);
  } finally {
    await file.close();
  }
}
