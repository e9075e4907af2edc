import { createHash } from "node:crypto";
import { readFile, stat } from "node:fs/promises";
import { openToRead } from "../disk/readFile";
import { LARGEST_SHOWN_BYTES, nameContent, type ReviewText, reviewTextOf } from "./reviewText";

/** A file's content, as the review compares and shows it. */
export interface Content extends ReviewText {
  /** hash of the file's bytes */
  hash: string;
  mode: number;
}

export async function readContent(path: string): Promise<Content | null> {
  try {
    const stats = await stat(path);
    // A folder or device in the file's place means that the file is gone.
    if (!stats.isFile()) return null;
    const { size } = stats;
    const permissions = stats.mode & 0o7777;
    if (size > LARGEST_SHOWN_BYTES) {
      const hash = await hashOf(path);
      return { ...nameContent("Large file", size, hash), hash, mode: permissions };
    }
    const bytes = await readFile(path);
    const hash = createHash("sha256").update(bytes).digest("hex");
    return { ...reviewTextOf(bytes, hash), hash, mode: permissions };
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    if (code === "ENOENT" || code === "ENOTDIR") return null;
    // If this threw, one unreadable file would hide all others from the review.
    return { text: `${message}\n`, isExact: false, hash: `unreadable ${code}`, mode: 0 };
  }
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash("sha256");
  for await (const chunk of (await openToRead(path)).createReadStream()) hash.update(chunk);
  return hash.digest("hex");
}
