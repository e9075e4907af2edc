import { open, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { threadId } from "node:worker_threads";
import { rename } from "./rename";

export interface ReplaceOptions {
  /** the file's permissions; by default, those of any new file */
  mode?: number;
  /** waits until the bytes are on the disk, so that a power cut can't leave half a file */
  flush?: boolean;
}

/**
 * New content is first written to a temporary file, which then gets the name of the real one. The names of these
 * temporary files begin with this text.
 */
export const UNFINISHED = ".vantre-";

/** Replaces a file's content at once: another program reads either the whole old content or the whole new one. */
export async function replaceFile(
  path: string,
  content: string | Uint8Array | Uint8Array[],
  { mode, flush = false }: ReplaceOptions = {},
): Promise<void> {
  // The temporary name doesn't contain the file's own name, since it could then become too long.
  const next = join(dirname(path), `${UNFINISHED}${process.pid}-${threadId}-${++count}.tmp`);
  try {
    const file = await open(next, "w", mode);
    try {
      if (mode !== undefined) await file.chmod(mode);
      for (const part of Array.isArray(content) ? content : [content]) await file.writeFile(part);
      if (flush) await file.datasync();
    } finally {
      await file.close();
    }
    await rename(next, path);
  } catch (error) {
    await rm(next, { force: true }).catch(() => {});
    throw error;
  }
}

let count = 0;
