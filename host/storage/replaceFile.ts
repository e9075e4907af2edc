import { open, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { threadId } from "node:worker_threads";
import { rename } from "./rename";

export interface ReplaceOptions {
  /** exactly these permissions; without it, those of any new file */
  mode?: number;
  /** waits until the bytes are on the disk, so that a power cut can't leave half a file */
  flush?: boolean;
}

/** How the names of files begin that are still being written, and soon are gone. */
export const UNFINISHED = ".vantre-";

/** Puts new content in a file's place at once: whoever reads it finds the old one or the new one, whole. */
export async function replaceFile(
  path: string,
  content: string | Uint8Array | Uint8Array[],
  { mode, flush = false }: ReplaceOptions = {},
): Promise<void> {
  // The content is first written beside the file, since only from there it can take the file's place at once. The
  // file's own name may be too long to add to, so the new one is made of the process, the thread and a count.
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
